import type { CSSProperties } from 'react'
import { useStateOf } from '../../../core/use-state-of'
import { AppImage, Icon, mascotSteps, Pressable, PrimaryButton } from '../../../design-system'
import { useText } from '../../../l10n'
import type { FirstRunBloc } from './first-run-bloc'
import { FirstRunFrame } from './first-run-frame'
import { type GenreName, genres } from './genres'
import styles from './genres-step.module.css'

/** Second step: asks what the user likes to build. */
export function GenresStep({ firstRun }: { firstRun: FirstRunBloc }) {
  const t = useText()
  const chosen = useStateOf(firstRun, (state) => state.genres)
  return (
    <FirstRunFrame
      step={2}
      title={t('Now, what do you enjoy building?')}
      mascot={mascotSteps.choiceStart}
      onBack={() => firstRun.backTapped()}
      button={
        <PrimaryButton
          wide
          tone={chosen.length > 0 ? 'orange' : 'pale'}
          onClick={() => firstRun.genresChosen()}
        >
          {t(chosen.length > 0 ? 'Next' : 'Everything!')}
        </PrimaryButton>
      }
    >
      <div className={styles.grid}>
        {(Object.keys(genres) as GenreName[]).map((name) => {
          const { title, picture, colour } = genres[name]
          return (
            <Pressable
              key={name}
              className={styles.genre}
              aria-pressed={chosen.includes(name)}
              style={{ '--colour': colour } as CSSProperties}
              onClick={() => firstRun.genreToggled(name)}
            >
              <span className={styles.tile}>
                <AppImage src={picture} alt="" className={styles.picture} />
                <span className={styles.checkmark}>
                  <Icon name="checkmark-xs" size={14} />
                </span>
              </span>
              <span className={styles.title}>{t(title)}</span>
            </Pressable>
          )
        })}
      </div>
    </FirstRunFrame>
  )
}
