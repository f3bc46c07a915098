import { type RefObject, useEffect, useRef } from 'react'
import type { LoadedBloc } from '../../../core/loaded-bloc'
import { useNavigator } from '../../../core/navigation/navigator'
import type { PickServices } from '../../../core/services'
import { useStateOf } from '../../../core/use-state-of'
import {
  EmptyState,
  Flag,
  Skeleton,
  Icon,
  Loaded,
  Portrait,
  prefersReducedMotion,
  Pressable,
  findScrollParent,
  TopBar,
} from '../../../design-system'
import { countryName, useLanguage, useText } from '../../../l10n'
import { type Leaderboard, type LeaderboardEntry, ownEntryOf } from './leaderboard'
import styles from './leaderboard-page.module.css'
import { Podium } from './podium'

interface LeaderboardPageProps extends PickServices<'userParts'> {
  board: LoadedBloc<Leaderboard>
}

export function LeaderboardPage({ board, userParts }: LeaderboardPageProps) {
  const t = useText()
  const navigator = useNavigator()
  // While the leaderboard is loading, the page assumes that users with bricks in pockets have a rank.
  const isCollector = useStateOf(userParts, ({ data }) => data.multiscan.brickCount > 0)
  const page = useRef<HTMLDivElement>(null)
  useScrollToOwnRow(page, board)
  return (
    <div ref={page} className={styles.page}>
      <TopBar title={t('Leaderboard')} onBack={() => navigator.pop()} className={styles.bar} />
      <Loaded
        of={board}
        errorText={t('Failed to load leaderboard.')}
        placeholder={<Content hasRank={isCollector} />}
      >
        {(data) =>
          data.top.length ? (
            <Content hasRank={!!ownEntryOf(data)} {...data} />
          ) : (
            <EmptyState icon="multiscan-data-source" text={t('No collectors found.')} />
          )
        }
      </Loaded>
    </div>
  )
}

/**
 * Scrolls to the user's own entry once, when the first response arrives, unless the user has scrolled
 * already.
 */
function useScrollToOwnRow(page: RefObject<HTMLElement | null>, board: LoadedBloc<Leaderboard>): void {
  const data = useStateOf(board, (state) => state.data)
  // React runs effects again when a hidden page becomes visible, but then the page must keep its scroll
  // position.
  const hasScrolled = useRef(false)
  useEffect(() => {
    if (!data || hasScrolled.current) return
    hasScrolled.current = true
    if (!ownEntryOf(data) || findScrollParent(page.current)?.scrollTop) return
    const behavior = prefersReducedMotion() ? 'instant' : 'smooth'
    page.current?.querySelector('[data-me]')?.scrollIntoView({ block: 'nearest', behavior })
  }, [data, page])
}

/** Also rendered while the entries are loading, so that the layout doesn't shift when they arrive. */
function Content({ hasRank, rivals = [], top = [] }: Partial<Leaderboard> & { hasRank: boolean }) {
  const t = useText()
  return (
    <>
      <p className={styles.intro}>
        {t('See who crafted the most bricks into')}{' '}
        <span className={styles.pocketsWord}>
          <Icon name="multiscan-data-source" size={22} className={styles.pocketsIcon} />
          {t('Pockets')}
        </span>{' '}
        {hasRank ? t('this month') : t('this month. Craft a pocket to join the competition!')}
      </p>
      <Podium entries={top} />
      {rivals.length > 0 && <Ranking title={t('Your rivals')} entries={rivals} />}
      {top.length > 0 ? <Ranking title={t('Top collectors')} entries={top} /> : <Skeleton height={76} />}
      <p className={styles.footnote}>
        {t('Rankings are based on the bricks added to Pockets this month. Updated every 10 minutes.')}
      </p>
    </>
  )
}

function Ranking({ title, entries }: { title: string; entries: readonly LeaderboardEntry[] }) {
  return (
    <section>
      <h2 className={styles.title}>{title}</h2>
      <ol>
        {entries.map((entry) => (
          <li key={entry.user.id} className={styles.entry} data-me={entry.user.isCurrentUser || undefined}>
            <Row {...entry} />
          </li>
        ))}
      </ol>
    </section>
  )
}

function Row({ rank, currentParts, totalParts, user }: LeaderboardEntry) {
  const t = useText()
  const language = useLanguage()
  const navigator = useNavigator()
  const code = user.countryCode || 'US'
  return (
    <Pressable
      className={styles.row}
      onClick={() =>
        void navigator.push('/userProfileScreen', { source: 'leaderboard', userId: user.id, user })
      }
    >
      <span className={styles.rank} data-long={rank > 99 || undefined}>
        {rank.toLocaleString(language)}
      </span>
      <Portrait user={user} size={40} />
      <span className={styles.user}>
        <span className={styles.name}>@{user.username}</span>
        <span className={styles.country}>
          <Flag code={code} size={12} />
          <span className={styles.countryName}>{countryName(code, language)}</span>
        </span>
      </span>
      <span className={styles.parts}>
        <span className={styles.points}>+{currentParts.toLocaleString(language)}</span>
        <span className={styles.total}>{t('totalCount', { count: totalParts })}</span>
      </span>
    </Pressable>
  )
}
