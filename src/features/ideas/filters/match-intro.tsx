import type { ScanMode } from '../../../core/models/scan-mode'
import { Mascot, PrimaryButton } from '../../../design-system'
import { useText } from '../../../l10n'
import { PartsSourceIcon } from '../../parts-source'
import styles from './match-intro.module.css'

/** Explains to users without bricks how ideas are matched with the bricks that they have. */
export function MatchIntro({ onAnswer }: { onAnswer: (answer: 'later' | 'get_started') => void }) {
  const t = useText()
  // In some languages this text starts with a comma, in others with a word, which needs a space before it.
  const orTry = t(', or try')
  return (
    <div className={styles.intro}>
      <Mascot size={96} idleClip="wink" />
      <h2 className={styles.title}>{t('Match ideas with the\u00a0bricks you have')}</h2>
      <p className={styles.text}>
        <Source mode="single" name={t('Scan')} />
        {t(' to top up your collection of bricks, add')} <Source mode="collection" name={t('Sets')} />
        {/^\p{P}/u.test(orTry) ? orTry : ` ${orTry}`} <Source mode="multiscan" name={t('Pockets')} />
        {t('. More parts equals more fun ideas!')}
      </p>
      <div className={styles.buttons}>
        <PrimaryButton tone="grey" wide onClick={() => onAnswer('later')}>
          {t('Later')}
        </PrimaryButton>
        <PrimaryButton wide onClick={() => onAnswer('get_started')}>
          {t('Get started')}
        </PrimaryButton>
      </div>
    </div>
  )
}

function Source({ mode, name }: { mode: ScanMode; name: string }) {
  return (
    <span className={styles.source}>
      <PartsSourceIcon mode={mode} size={20} /> {name}
    </span>
  )
}
