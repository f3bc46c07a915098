import { IconButton, TopBar } from '../../../../../design-system'
import { useText } from '../../../../../l10n'
import type { Section } from '../../section'
import styles from '../../showcase.module.css'

const back = () => {}

export const bars: Section = {
  title: 'StavlinNavbar',
  view: function Bars() {
    const t = useText()
    const save = <IconButton icon="save-m-grey" label={t('Save')} />
    const camera = <IconButton icon="camera-m-maxi" label={t('Take photo')} />
    const check = <IconButton icon="checkmark-m" label={t('Done')} />
    return (
      <div className={styles.separated}>
        <TopBar title="Superhero Dog" onBack={back}>
          {save}
        </TopBar>
        <TopBar onBack={back}>{save}</TopBar>
        <TopBar title="Superhero Dog" onBack={back} />
        <TopBar onBack={back} />
        <TopBar onBack={back}>
          {save}
          {camera}
          {check}
        </TopBar>
        <TopBar onBack={back}>
          {camera}
          {check}
        </TopBar>
        <TopBar title="Superhero Dog Superhero Dog Superhero Dog Superhero Dog" onBack={back}>
          {save}
        </TopBar>
      </div>
    )
  },
}
