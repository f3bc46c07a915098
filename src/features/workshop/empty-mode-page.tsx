import type { ReactNode } from 'react'
import { useNavigator } from '../../core/navigation/navigator'
import type { ScanMode } from '../../core/models/scan-mode'
import { openScanner } from '../../core/navigation/open-scanner'
import { Appear } from '../../design-system'
import { type Text, useText } from '../../l10n'
import { PartsSourceButton } from '../parts-source'
import styles from './empty-mode-page.module.css'
import { PocketsCard, SetsCard } from './motivator-card'
import type { WorkshopPageProps } from './workshop-page'

interface EmptyModePageProps {
  mode: ScanMode
  title: Text
  text: Text
  onTap: () => void
  /** Further buttons below the text. */
  children?: ReactNode
  /** Card at the end of the page that shows what the mode is good for. */
  card: ReactNode
}

/** Page of a mode that has no bricks yet. One large button lets the user add some. */
export function EmptyModePage({ mode, title, text, onTap, children, card }: EmptyModePageProps) {
  const t = useText()
  return (
    <>
      <Appear className={styles.middle}>
        <PartsSourceButton mode={mode} size={120} label={t(title)} onTap={onTap} />
        <h2 className={styles.title}>{t(title)}</h2>
        <p className={styles.text}>{t(text)}</p>
        {children}
      </Appear>
      <Appear delayMs={150}>{card}</Appear>
    </>
  )
}

export function NoSets({ workshop }: Pick<WorkshopPageProps, 'workshop'>) {
  const navigator = useNavigator()
  const add = () => {
    workshop.addSetsTapped()
    void navigator.push('/ideasSearch', { setsOnly: true })
  }
  return (
    <EmptyModePage
      mode="collection"
      title="Add your sets"
      text="Keep track of sets you own or rebuild them into something new"
      onTap={add}
      card={<SetsCard onTap={add} />}
    />
  )
}

export function NoPockets({ workshop }: Pick<WorkshopPageProps, 'workshop'>) {
  const navigator = useNavigator()
  const craft = () => {
    workshop.scanTapped('multiscan')
    openScanner(navigator, { mode: 'multiscan', source: 'pockets_workshop' })
  }
  const learn = () => {
    workshop.introTapped('pockets_workshop')
    void navigator.push('/pomHowTo', {})
  }
  return (
    <EmptyModePage
      mode="multiscan"
      title="Craft a pocket"
      text="Scan your bricks bunch by bunch, put in bags and use them all to build big"
      onTap={craft}
      card={<PocketsCard onTap={learn} />}
    />
  )
}
