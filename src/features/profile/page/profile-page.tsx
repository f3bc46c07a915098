import { type ReactNode, type RefObject, useRef, useState } from 'react'
import { useNavigator } from '../../../core/navigation/navigator'
import type { SettingsBloc } from '../../../core/settings/settings-bloc'
import { useStateOf } from '../../../core/use-state-of'
import {
  DotBadge,
  ErrorState,
  IconButton,
  Loaded,
  Loader,
  MenuButton,
  PreloadedPage,
  Portrait,
  Tabs,
  TabViews,
  TopBar,
  useScrolledUnder,
} from '../../../design-system'
import { useText } from '../../../l10n'
import { openSignIn } from '../../account'
import type { ContentCounter, ContentKind } from './api'
import type { UserProfileBloc } from '../profile-bloc'
import { type ProfileContentBloc, countersOf } from './content-bloc'
import { DeletedProfile } from './deleted-profile'
import { IdeaGrid } from './idea-grid'
import { OwnNotices } from './own-notices'
import { PhotoGrid } from './photo-grid'
import { openUserActions, shareProfile } from './profile-actions'
import type { ProfilePageBloc } from './profile-page-bloc'
import styles from './profile-page.module.css'
import { PuzzleAlbums } from './puzzle-albums'
import { ideaSubmissionPage, submitIdea } from './submit-idea'
import { ProfileHeader } from './profile-header'

interface ProfilePageProps {
  page: ProfilePageBloc
  profile: UserProfileBloc
  settings: SettingsBloc
}

export function ProfilePage({ page, profile, settings }: ProfilePageProps) {
  const navigator = useNavigator()
  const { user, status, blockedName } = useStateOf(page)
  const nameRef = useRef<HTMLHeadingElement>(null)
  if (status === 'gone') return <DeletedProfile blockedName={blockedName} onBack={() => navigator.pop()} />
  return (
    <div className={styles.page} data-testid="userProfileScreen">
      <ProfileBar page={page} settings={settings} nameRef={nameRef} />
      {status === 'error' && <ErrorState compact={user !== null} onRetry={() => void page.retry()} />}
      {!user && status !== 'error' && <Loader placement="page" />}
      {user && page.content && (
        <>
          {page.rank && (
            <OwnNotices rank={page.rank} profile={profile} onSignIn={() => openSignIn(page.services)} />
          )}
          <ProfileHeader key={user.id} page={page} user={user} content={page.content} nameRef={nameRef} />
          <Content key={`${user.id} content`} page={page} content={page.content} />
        </>
      )}
    </div>
  )
}

interface ProfileBarProps {
  page: ProfilePageBloc
  settings: SettingsBloc
  /** The username in the header. While it is scrolled under the bar, the bar shows the user's name. */
  nameRef: RefObject<HTMLElement | null>
}

function ProfileBar({ page, settings, nameRef }: ProfileBarProps) {
  const t = useText()
  const navigator = useNavigator()
  const user = useStateOf(page, ({ user }) => user)
  const hasNewSurvey = useStateOf(settings, ({ surveyBannerSeen }) => !surveyBannerSeen)
  const bar = useRef<HTMLDivElement>(null)
  const isCollapsed = useScrolledUnder(bar, nameRef, user?.username)
  return (
    <div ref={bar} className={styles.top} data-collapsed={isCollapsed || undefined}>
      <TopBar
        title={
          user && (
            <span className={styles.barUser}>
              <Portrait user={user} size={28} />
              <span className={styles.barName}>@{user.username}</span>
            </span>
          )
        }
        onBack={page.isOwn ? undefined : () => navigator.pop()}
        backTestId="publicUserProfileBackButton"
      >
        {user && (
          <IconButton
            icon="share-m"
            label={t('Share')}
            className={styles.share}
            onClick={() => shareProfile(page, user)}
          />
        )}
        {page.isOwn && (
          <span className={styles.settings}>
            <IconButton
              icon="option-m"
              label={t('Settings')}
              data-testid="myProfileSettingsButton"
              onClick={() => void navigator.push('/settingsScreen', {})}
            />
            <DotBadge visible={hasNewSurvey} className={styles.surveyDot} />
          </span>
        )}
        {user && !user.isCurrentUser && (
          <MenuButton
            data-testid="publicUserProfileContextMenu"
            onOpen={async (withLoader) => {
              if (await openUserActions(page.services, user, withLoader)) navigator.popToFirst()
            }}
          />
        )}
      </TopBar>
      {page.isOwn && user?.isAnonymous && !user.isBlocked && (
        <IconButton
          icon="sign-in-m"
          label={t('Sign in')}
          className={styles.signIn}
          data-testid="userProfileSignInButton"
          onClick={() => void openSignIn(page.services)}
        />
      )}
    </div>
  )
}

interface ContentProps {
  page: ProfilePageBloc
  content: ProfileContentBloc
}

/** The user's photos, puzzles and ideas, with tabs if there is more than one kind. */
function Content({ page, content }: ContentProps) {
  const [chosen, setChosen] = useState<ContentKind>()
  return (
    <Loaded of={content} placeholder={<Loader placement="page" />}>
      {(counts) => {
        const counters = countersOf(counts, content.isOwn)
        const selected = counters.find(({ kind }) => kind === chosen) ?? counters[0]
        if (!selected) return <EmptyProfile />
        const views: Record<ContentKind, ReactNode> = {
          photo: <PhotoGrid content={content} />,
          puzzle: <PuzzleAlbums content={content} />,
          idea: (
            <>
              <IdeaGrid
                content={content}
                count={counts.ideas}
                onSubmit={() => void submitIdea(page.services, content)}
              />
              {content.isOwn && <PreloadedPage {...ideaSubmissionPage(page.services)} />}
            </>
          ),
        }
        return (
          <>
            {counters.length > 1 && (
              <ContentTabs counters={counters} chosen={selected.kind} onChoose={setChosen} />
            )}
            <TabViews chosen={selected.kind} className={styles.views}>
              {(kind) => views[kind]}
            </TabViews>
          </>
        )
      }}
    </Loaded>
  )
}

function EmptyProfile() {
  const t = useText()
  return <p className={styles.empty}>{t('Nothing here yet')}</p>
}

interface ContentTabsProps {
  counters: readonly ContentCounter[]
  chosen: ContentKind
  onChoose: (kind: ContentKind) => void
}

function ContentTabs({ counters, chosen, onChoose }: ContentTabsProps) {
  const t = useText()
  const titles = { photo: t('Photos'), puzzle: t('Puzzles'), idea: t('Ideas') }
  return (
    <div className={styles.tabs}>
      <Tabs
        label={t('Profile')}
        chosen={chosen}
        onChoose={onChoose}
        tabs={counters.map(({ kind, count, hasUnviewed }) => ({
          name: kind,
          testId: testIds[kind],
          title: (
            <span className={styles.tab}>
              {titles[kind]}
              {count > 0 && <span className={styles.tabCount}>{count}</span>}
              {hasUnviewed && (
                <span className={styles.unviewed} data-testid="myProfileSwitcherPuzzleDotNotification">
                  <DotBadge visible />
                </span>
              )}
            </span>
          ),
        }))}
      />
    </div>
  )
}

const testIds = {
  photo: 'userProfileSwitcherPhotosKey',
  puzzle: 'userProfileSwitcherPuzzlesKey',
  idea: 'userProfileSwitcherIdeasKey',
}
