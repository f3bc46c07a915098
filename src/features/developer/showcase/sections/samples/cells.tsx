import { AppImage, Cell } from '../../../../../design-system'
import { useText } from '../../../../../l10n'
import type { Section } from '../../section'
import styles from '../../showcase.module.css'

export const cells: Section = {
  title: 'StavlinCell',
  background: 'grey',
  view: function Cells() {
    const t = useText()
    return (
      <>
        <div className={styles.spaced}>
          <Cell icon="download-m" value="Value" hasArrow>
            Label
          </Cell>
          <Cell icon="download-m" isLoading>
            Label
          </Cell>
          <Cell icon="download-m" isLoading isCentred>
            Label
          </Cell>
          <Cell icon="download-m" value="Value" hasArrow>
            Label
          </Cell>
          <Cell value="Value" hasArrow>
            Label
          </Cell>
          <Cell value="Value">Label</Cell>
          <Cell hasArrow>Label</Cell>
          <Cell>Label</Cell>
          <Cell className="medium-16">Label</Cell>
          <Cell tone="orange">Label</Cell>
          <Cell icon="download-m" isCentred>
            Label
          </Cell>
          <Cell isCentred>Label</Cell>
          <Cell isCentred className="medium-16">
            Label
          </Cell>
          <Cell isCentred tone="orange">
            Label
          </Cell>
        </div>
        <div className={styles.card}>
          <Cell icon="planet-tab" value="English" hasArrow data-pressed="">
            {t('Language')}
          </Cell>
          <Cell icon="download-m" disabled>
            {t('Export parts')}
          </Cell>
          <Cell
            icon={<AppImage src="/pictures/ideas/van.webp" alt="" width={24} height={24} />}
            value="12"
            hasArrow
          >
            {t('To get more ideas try scanning more bricks or spread them to make more visible')}
          </Cell>
          <Cell icon="delete-m" tone="red">
            {t('Delete account')}
          </Cell>
          <Cell isCentred tone="red">
            {t('To get more ideas try scanning more bricks or spread them to make more visible')}
          </Cell>
        </div>
      </>
    )
  },
}
