import { useNavigator } from '../../../core/navigation/navigator'
import { useStateOf } from '../../../core/use-state-of'
import { Icon, openSheet, Pressable, showErrorToast } from '../../../design-system'
import { type Text, useText } from '../../../l10n'
import { updateAfterChunkError } from '../../../platform/app-update'
import type { IdeaSize, PartsMatchFilter } from './filters'
import type { IdeasFeedBloc } from '../feed/feed-bloc'
import styles from './filter-bar.module.css'
import { PartsMatchSheet } from './match-sheet'
import { BuildableSizeSheet } from './size-sheet'

const sizeLabels: Record<IdeaSize, Text> = { SMALL: 'Small', MEDIUM: 'Medium', LARGE: 'Large' }
const matchLabels: Record<PartsMatchFilter, Text> = {
  everything: 'No filter',
  essentialParts: 'Loose',
  allParts: 'Exact',
}

async function updateAfterChunkErrorOrToast(): Promise<void> {
  if (!(await updateAfterChunkError())) showErrorToast()
}

/**
 * Two buttons that filter the feed by the size of ideas, and by how many of their parts the user has. For
 * users without bricks, the second one explains how ideas are matched.
 */
export function FilterBar({ feed }: { feed: IdeasFeedBloc }) {
  const t = useText()
  const navigator = useNavigator()
  const { isReady, source, size, matchFilter } = useStateOf(feed)

  const chooseSize = async () => {
    feed.analytics.sizeFilterTapped()
    const answer = await openSheet<{ size: IdeaSize | null }>(
      (close) => <BuildableSizeSheet current={size} onShow={(chosen) => close({ size: chosen })} />,
      { label: t('Size'), background: 'grey' },
    )
    if (answer) feed.sizeChosen(answer.size)
  }

  const chooseMatch = async () => {
    feed.analytics.matchFilterTapped()
    const filter = await openSheet<PartsMatchFilter>(
      (close) => <PartsMatchSheet current={matchFilter} onShow={close} />,
      { label: t('Parts match'), background: 'grey' },
    )
    if (filter) feed.matchFilterChosen(filter)
  }

  const explainMatch = async () => {
    feed.analytics.matchFilterTapped()
    // Imported on demand, because its mascot would make the first screen slower to load.
    const module = await import('./match-intro').catch(updateAfterChunkErrorOrToast)
    if (!module) return
    const { MatchIntro } = module
    const answer = await openSheet<'later' | 'get_started'>((close) => <MatchIntro onAnswer={close} />, {
      label: t('Match ideas with the\u00a0bricks you have'),
    })
    if (answer) feed.analytics.matchIntroAnswered(answer)
    if (answer === 'get_started') navigator.selectTab('workshop')
  }

  return (
    <div className={styles.bar}>
      <Pressable className={styles.button} data-testid="ideasFilter" onClick={() => void chooseSize()}>
        {t(size ? sizeLabels[size] : 'Any size')}
        <Icon name="arrow-up-down" size={20} colour="var(--ink-faint)" />
      </Pressable>
      {source ? (
        <Pressable className={styles.button} data-testid="ideasFilter" onClick={() => void chooseMatch()}>
          {t(matchLabels[matchFilter])}
          <Icon name="arrow-up-down" size={20} colour="var(--ink-faint)" />
        </Pressable>
      ) : (
        isReady && (
          <Pressable
            data-testid="ideasFilter"
            className={`${styles.button} ${styles.callToAction}`}
            onClick={() => void explainMatch()}
          >
            {t('Match my bricks')}
          </Pressable>
        )
      )}
    </div>
  )
}
