import { useState } from 'react'
import { AppEventBus } from '../../../core/events'
import { LoadedBloc } from '../../../core/loaded-bloc'
import { instagramUrl } from '../../../core/settings/external-urls'
import { useStateHolder, useStateOf } from '../../../core/use-state-of'
import {
  Cell,
  ErrorState,
  Icon,
  type IconName,
  openSheet,
  Pressable,
  showErrorToast,
  showToast,
} from '../../../design-system'
import { type Text, getText, useText } from '../../../l10n'
import { copyText, savePicture, shareFile, type ShareOutcome } from '../../../platform/share'
import { showLinkCopiedToast } from '../link-copied-toast'
import { copyHashtag, hashtag } from './hashtag'
import type { ShareFormat } from './paint'
import styles from './picture-share-sheet.module.css'
import { type SharedBuild, SharePicture } from './share-picture'
import { SharePreview } from './share-preview'

interface SharedPost extends Omit<SharedBuild, 'photo'> {
  /** Loads the photo in full size. */
  readonly loadPhoto: () => Promise<Blob>
  /** If given, a failed load is retried when the server is back. */
  readonly events?: AppEventBus
  /** Link to the post; null while only its author can see it. */
  readonly link: string | null
  /** Pass this if the picture has already been created. */
  readonly picture?: SharePicture
}

interface Target {
  readonly icon: IconName
  readonly colour: string
  readonly appName: string
  readonly text: Text
  readonly format: ShareFormat
}

/**
 * Buttons named after other apps. A web page can't open a specific app, so each button opens the native share
 * dialog, with a picture in the format that suits the app.
 */
const targets: readonly Target[] = [
  { icon: 'social-instagram', colour: 'var(--pink)', appName: 'Instagram', text: 'Feed', format: 'square' },
  { icon: 'social-instagram', colour: 'var(--pink)', appName: 'Instagram', text: 'Stories', format: 'tall' },
  { icon: 'social-facebook', colour: '#4d9bf0', appName: 'Facebook', text: 'Feed', format: 'square' },
  { icon: 'social-facebook', colour: '#4d9bf0', appName: 'Facebook', text: 'Stories', format: 'tall' },
]

/** Lets the user share a picture of their build. Resolves once the sheet has closed. */
export async function openPictureShareSheet(post: SharedPost): Promise<void> {
  await openSheet((close) => <ShareSheet post={post} onDone={() => close()} />, {
    label: getText()('Share'),
    background: 'ink',
  })
}

function ShareSheet({ post, onDone }: { post: SharedPost; onDone: () => void }) {
  const t = useText()
  const [isBusy, setBusy] = useState(false)
  const holder = useStateHolder(
    () => new LoadedBloc(post.events ?? new AppEventBus(), () => loadPhotoAndPicture(post)),
  )
  const { status, data } = useStateOf(holder)
  const hasFailed = status === 'error'
  const picture = post.picture ?? data?.picture ?? null
  const photo = data?.photo

  /** Runs one action at a time. The sheet stays open if the user cancels the native share dialog. */
  const run = async (action: () => Promise<ShareOutcome>) => {
    if (isBusy) return
    setBusy(true)
    try {
      const outcome = await action()
      if (outcome === 'saved') showToast(t('Saved'))
      if (outcome !== 'cancelled') onDone()
    } catch {
      showErrorToast()
    }
    setBusy(false)
  }
  const copy = async (address: string) => {
    await copyText(address)
    showLinkCopiedToast()
    return 'copied' as const
  }
  const { link } = post

  return (
    <div aria-busy={isBusy || (!picture && !hasFailed)}>
      <div className={styles.pictures}>
        {hasFailed ? (
          <ErrorState onRetry={() => void holder.retry()} />
        ) : (
          <>
            <SharePreview picture={picture} format="square" className={styles.square} />
            <SharePreview picture={picture} format="tall" className={styles.tall} />
          </>
        )}
      </div>
      <div className={styles.targets} inert={hasFailed}>
        {targets.map(({ icon, colour, appName, text, format }) => (
          <Pressable
            key={appName + text}
            className={styles.target}
            aria-label={`${appName} ${t(text)}`}
            disabled={!picture}
            onClick={() => picture && void run(() => picture.share(format))}
          >
            <span className={styles.icon}>
              <Icon name={icon} size={24} colour={colour} />
            </span>
            {t(text)}
          </Pressable>
        ))}
        <Pressable
          className={styles.target}
          disabled={!photo}
          onClick={() => photo && void run(() => savePicture(photoFile(photo)))}
        >
          <span className={styles.icon}>
            <Icon name="download-m" size={24} colour="var(--icon)" />
          </span>
          {t('Save')}
        </Pressable>
      </div>
      <div className={styles.rows}>
        <Cell icon="copy-s" onClick={() => void copyHashtag()}>
          {hashtag}
        </Cell>
        {instagramUrl && (
          <p className={styles.featured}>
            {t('Interesting photos of creations with this hashtag are featured on the')}
            <a href={instagramUrl} target="_blank" rel="noreferrer">
              {t(' Stavlin Instagram')}
            </a>
          </p>
        )}
        <Cell icon="link-m" disabled={!link} onClick={() => link && void run(() => copy(link))}>
          {t(link ? 'Copy link' : 'Copy link (once others can see it)')}
        </Cell>
        <Cell
          icon="menu-m"
          disabled={!photo}
          onClick={() => photo && void run(() => shareFile(photoFile(photo), hashtag))}
        >
          {t('More...')}
        </Cell>
      </div>
    </div>
  )
}

async function loadPhotoAndPicture(post: SharedPost): Promise<{ photo: Blob; picture: SharePicture }> {
  const photo = await post.loadPhoto()
  return { photo, picture: post.picture ?? (await SharePicture.create({ ...post, photo })) }
}

/** Returns the original photo, without a caption. */
function photoFile(photo: Blob): File {
  const subtype = photo.type.split('/')[1] ?? 'jpeg'
  return new File([photo], `stavlin.${subtype === 'jpeg' ? 'jpg' : subtype}`, { type: photo.type })
}
