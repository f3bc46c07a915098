import { useCallback } from 'react'
import type { UserProfile } from '../../../core/models/user-profile'
import { openScanner } from '../../../core/navigation/open-scanner'
import type { PageArguments } from '../../../core/navigation/route'
import { useNavigator } from '../../../core/navigation/navigator'
import { useStateOf } from '../../../core/use-state-of'
import { EmptyState, PagedList, PrimaryButton, Tabs, TabViews, TopBar, UserRow } from '../../../design-system'
import { useLanguage, useText } from '../../../l10n'
import type { Follows } from '../follows'
import { useFollow } from '../use-like-and-follow'
import type { FollowListsBloc } from './follow-lists-bloc'
import styles from './follow-lists-page.module.css'
import type { FollowListKind } from './people-api'

interface FollowListsPageProps {
  page: FollowListsBloc
  follows: Follows
  args: PageArguments['/followingScreen']
}

export function FollowListsPage({ page, follows, args: { username } }: FollowListsPageProps) {
  const t = useText()
  const language = useLanguage()
  const navigator = useNavigator()
  const chosen = useStateOf(page, (state) => state.chosen)
  const counts = useStateOf(page.counts, ({ data }) => data)
  const titleOf = (kind: FollowListKind) => {
    const caption = t(`${kind}Caption`, { count: counts?.[kind] ?? 0 })
    return counts ? `${counts[kind].toLocaleString(language)} ${caption}` : caption
  }

  return (
    <div className={styles.page}>
      <div className={styles.top}>
        <TopBar
          title={`@${username}`}
          onBack={() => navigator.pop()}
          backTestId="followingScreenBackButton"
        />
        <Tabs
          label={`@${username}`}
          chosen={chosen}
          onChoose={(kind) => page.choose(kind)}
          tabs={[
            {
              name: 'followers',
              title: titleOf('followers'),
              testId: 'followingScreenFollowersTab',
            },
            {
              name: 'followings',
              title: titleOf('followings'),
              testId: 'followingScreenFollowingsTab',
            },
          ]}
        />
      </div>
      <TabViews chosen={chosen} className={styles.list}>
        {(kind) => <FollowList page={page} kind={kind} follows={follows} />}
      </TabViews>
    </div>
  )
}

interface FollowListProps {
  page: FollowListsBloc
  kind: FollowListKind
  follows: Follows
}

function FollowList({ page, kind, follows }: FollowListProps) {
  const source = kind === 'followers' ? 'followers_list' : 'followings_list'
  const renderUser = useCallback(
    (user: UserProfile) => <ListedUser user={user} follows={follows} source={source} />,
    [follows, source],
  )
  return (
    <PagedList
      list={page[kind]}
      itemHeight={44}
      gap={20}
      empty={<EmptyFollowList isOwn={page.isOwn} kind={kind} />}
    >
      {renderUser}
    </PagedList>
  )
}

interface ListedUserProps {
  user: UserProfile
  follows: Follows
  source: 'followers_list' | 'followings_list'
}

function ListedUser({ user, follows, source }: ListedUserProps) {
  const navigator = useNavigator()
  const { isFollowing, toggle } = useFollow(follows, user, source)
  return (
    <UserRow
      user={user}
      isFollowing={isFollowing}
      onTap={() => void navigator.push('/userProfileScreen', { source, userId: user.id, user })}
      onFollow={toggle}
    />
  )
}

function EmptyFollowList({ isOwn, kind }: { isOwn: boolean; kind: FollowListKind }) {
  const t = useText()
  const navigator = useNavigator()
  if (!isOwn) return <EmptyState icon="face-tab" text={t("No one's here yet")} className={styles.empty} />
  if (kind === 'followers')
    return (
      <EmptyState
        icon="like-l"
        text={t("No one's here yet. Building and\u00a0taking photos could help you\u00a0gain followers")}
        action={
          <PrimaryButton size="s" onClick={() => openScanner(navigator, { source: 'profile' })}>
            {t('Let’s go!')}
          </PrimaryButton>
        }
        className={styles.empty}
      />
    )
  const openFeed = () => {
    navigator.popToFirst('network')
    navigator.selectTab('network')
  }
  return (
    <EmptyState
      icon="planet-selected-l"
      text={t("Try exploring the community tab! You'll find extraordinary builders to follow")}
      action={
        <PrimaryButton size="s" onClick={openFeed}>
          {t('Explore')}
        </PrimaryButton>
      }
      className={styles.empty}
    />
  )
}
