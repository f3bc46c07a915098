import { type ReactNode, useState } from 'react'
import type { ScanMode } from '../../../core/models/scan-mode'
import { AppImage, mascotSteps, Pressable, PrimaryButton, ScanFrame } from '../../../design-system'
import { type Text, useText } from '../../../l10n'
import { PartsSourceIcon, sourceTitles } from '../../parts-source'
import type { FirstRunBloc } from './first-run-bloc'
import { FirstRunFrame } from './first-run-frame'
import bagPhoto from './pictures/bag.webp'
import pilePhoto from './pictures/pile.webp'
import castlePicture from './pictures/two-tower-castle.webp'
import styles from './mode-step.module.css'

interface ModeOption {
  readonly mode: ScanMode
  readonly text: Text
  readonly badge?: Text
  readonly picture: ReactNode
}

const modeOptions: readonly ModeOption[] = [
  {
    mode: 'single',
    text: 'Lay, scan, build. A fast way to\u00a0create fun little builds',
    picture: (
      <ScanFrame fine gap={5} radius={16} className={styles.scan}>
        <AppImage src={pilePhoto} alt="" fit="cover" />
      </ScanFrame>
    ),
  },
  {
    mode: 'collection',
    text: 'Keep track of sets you own or rebuild them into something new',
    picture: <AppImage src={castlePicture} alt="" className={styles.set} />,
  },
  {
    mode: 'multiscan',
    text: 'Scan your bricks bunch by bunch, put in bags and use them all to build big',
    badge: 'Best for big builds',
    picture: (
      <span className={styles.bag}>
        <AppImage src={bagPhoto} alt="" fit="cover" />
        <span className={styles.number}>1</span>
      </span>
    ),
  },
]

/** Second step for users in an experiment: asks for the scan mode instead of genres. */
export function ModeStep({ firstRun }: { firstRun: FirstRunBloc }) {
  const t = useText()
  const [chosen, setChosen] = useState<ScanMode>('single')
  return (
    <FirstRunFrame
      step={2}
      title={t('Choose your way of building')}
      text={t('There are three main ways to use Stavlin.\nYou can switch between them at any time').replace(
        '\n',
        ' ',
      )}
      mascot={mascotSteps.choiceStart}
      onBack={() => firstRun.backTapped()}
      button={
        <PrimaryButton wide onClick={() => firstRun.modeChosen(chosen)}>
          {t('Next')}
        </PrimaryButton>
      }
    >
      <div className={styles.options}>
        {modeOptions.map(({ mode, text, badge, picture }) => (
          <Pressable
            key={mode}
            aria-pressed={mode === chosen}
            className={styles.option}
            onClick={() => setChosen(mode)}
          >
            <span className={styles.picture}>
              {picture}
              <PartsSourceIcon mode={mode} size={28} className={styles.modeIcon} />
            </span>
            <span className={styles.texts}>
              <span className={styles.title}>{t(sourceTitles[mode])}</span>
              <span className={styles.text}>{t(text)}</span>
              {badge && <span className={styles.badge}>{t(badge)}</span>}
            </span>
            <span className={styles.radio} />
          </Pressable>
        ))}
      </div>
    </FirstRunFrame>
  )
}
