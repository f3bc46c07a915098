import { type ReactNode, useState } from 'react'
import type { UserCraft } from '../../../core/models/user-craft'
import type { PageArguments } from '../../../core/navigation/route'
import { useNavigator } from '../../../core/navigation/navigator'
import type { PickServices } from '../../../core/services'
import { sitePageUrl } from '../../../core/settings/app-config'
import { useHourlyRender } from '../../../core/use-hourly-render'
import { useStateOf } from '../../../core/use-state-of'
import {
  AppImage,
  type WithLoader,
  Icon,
  IconButton,
  Loaded,
  MenuButton,
  Pressable,
  TopBar,
  UserRow,
} from '../../../design-system'
import { useLanguage, useText } from '../../../l10n'
import { PublicSoonNotice } from '../../photo'
import type { Follows } from '../follows'
import type { Likes } from '../likes'
import { reportPost } from '../report/report-post'
import { useFollow } from '../use-like-and-follow'
import { LikeablePhoto } from './likeable-photo'
import { deletePost, openPostActions, type PostServices, sharePost } from './post-actions'
import type { PostBloc, PostDetails } from './post-bloc'
import styles from './post-page.module.css'

interface PostPageProps {
  page: PostBloc
  likes: Likes
  follows: Follows
  args: PageArguments['/photoDetailedScreen']
}

export function PostPage({ page, likes, follows, args }: PostPageProps) {
  const t = useText()
  const navigator = useNavigator()
  const post = useStateOf(page, ({ data }) => data?.post)

  const openMenu = async (post: UserCraft, withLoader: WithLoader) => {
    const action = await openPostActions(post)
    if (action === 'delete' && (await withLoader(deletePost(page.services, post)))) navigator.pop()
    // Returns to the tab's first page. The pages in between, such as the author's profile, may show more of
    // the reported content.
    if (action === 'report' && (await reportPost(page.services, post, withLoader))) navigator.popToFirst()
  }

  return (
    <div className={styles.page} data-testid="photoDetailedScreen">
      <TopBar onBack={() => navigator.pop()} backTestId="photoScreenBackButton" className={styles.top}>
        {post && post.reviewStatus !== 'BLOCKED' && (
          <IconButton icon="share-m" label={t('Share')} onClick={() => sharePost(page.services, post)} />
        )}
        {post && (
          <MenuButton
            data-testid="photoScreenContextMenuButton"
            onPointerDown={() => page.services.abuseReports.preloadReasons()}
            onOpen={(withLoader) => openMenu(post, withLoader)}
          />
        )}
      </TopBar>
      <Loaded of={page} goneText={t('This photo is no longer here')}>
        {(details) => <Post {...details} {...{ page, likes, follows, args }} />}
      </Loaded>
    </div>
  )
}

interface PostProps extends PostPageProps, PostDetails {}

function Post({ page, post, photosCount, likes, follows, args }: PostProps) {
  const t = useText()
  useHourlyRender()
  const navigator = useNavigator()
  const language = useLanguage()
  const { imageUrl, idea, author, reviewStatus } = post
  return (
    <>
      <LikeablePhoto
        post={post}
        likes={likes}
        source="page"
        preview={args.post?.imageUrl}
        onTap={() => void navigator.push('/photoFullScreen', { postId: post.id, imageUrl, name: idea.name })}
      >
        <p className={styles.date}>{dateOf(post, language, t('Today'))}</p>
      </LikeablePhoto>
      {reviewStatus === 'BLOCKED' && <HiddenNotice config={page.services.config} />}
      {reviewStatus === 'PENDING' && <PendingNotice post={post} services={page.services} />}
      <Section title={t('Idea')}>
        <Pressable
          className={styles.idea}
          // A post whose idea was deleted keeps the idea's name, but not its id.
          disabled={!idea.id}
          onClick={() => void navigator.push('/ideaDetail', { id: idea.id, source: 'photo', idea })}
        >
          <AppImage src={idea.imageUrl} alt="" width={64} height={64} />
          <span className={styles.texts}>
            <span className={styles.name}>{idea.name}</span>
            <span className={styles.parts}>{t('bricksCount', { count: idea.partCount })}</span>
          </span>
          {idea.id && <Icon name="arrow-right-m" colour="var(--icon)" />}
        </Pressable>
      </Section>
      {author?.username && (
        <Section title={t('Author')}>
          <Author author={author} photosCount={photosCount} follows={follows} />
        </Section>
      )}
    </>
  )
}

interface AuthorProps {
  author: NonNullable<UserCraft['author']>
  photosCount: number | null
  follows: Follows
}

function Author({ author, photosCount, follows }: AuthorProps) {
  const t = useText()
  const navigator = useNavigator()
  const { isFollowing, toggle } = useFollow(follows, author, 'photo')
  return (
    <UserRow
      user={author}
      isFollowing={isFollowing}
      text={!!photosCount && t('photosCount', { count: photosCount })}
      onTap={() =>
        void navigator.push('/userProfileScreen', { source: 'photo', userId: author.id, user: author })
      }
      onFollow={toggle}
    />
  )
}

/** Tells the author that the photo will soon be public, with a button to delete it before that. */
function PendingNotice({ post, services }: { post: UserCraft; services: PostServices }) {
  const navigator = useNavigator()
  const [isDeleting, setDeleting] = useState(false)
  const remove = async () => {
    if ((await openPostActions(post)) !== 'delete') return
    setDeleting(true)
    if (await deletePost(services, post)) navigator.pop()
    else setDeleting(false)
  }
  return <PublicSoonNotice className={styles.notice} isDeleting={isDeleting} onDelete={() => void remove()} />
}

/** Explains to the author why the post is hidden from others. */
function HiddenNotice({ config }: PickServices<'config'>) {
  const t = useText()
  const navigator = useNavigator()
  const title = t('Terms of publishing')
  const url = sitePageUrl(config, 'community-guidelines')
  return (
    <div className={styles.notice}>
      <p>
        {t(
          'The content of that photo violates our terms of publishing, so it was hidden from the public. Contact us if you think we made a mistake.',
        )}
      </p>
      <Pressable
        className={styles.terms}
        onClick={() => void navigator.push('/webViewScreen', { title, url })}
      >
        {t('Open the terms of publishing')}
      </Pressable>
    </div>
  )
}

function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className={styles.section}>
      <h2 className={styles.title}>{title}</h2>
      {children}
    </section>
  )
}

function dateOf({ createdAt }: UserCraft, language: string, today: string): string {
  // Chinese dates have no leading zero, and use a full-width comma.
  const isChinese = language === 'zh'
  const day = isChinese ? 'numeric' : '2-digit'
  const date = createdAt.toLocaleDateString(language, { day, month: 'short', year: 'numeric' })
  const isToday = createdAt.toDateString() === new Date().toDateString()
  return isToday ? `${today}${isChinese ? '，' : ', '}${date}` : date
}
