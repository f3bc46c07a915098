import { useEffect, useRef, useState } from 'react'
import {
  Appear,
  BrickBurst,
  flyToTab,
  Icon,
  Mascot,
  openConfirmDialog,
  Pressable,
  PrimaryButton,
  RoundIconButton,
  showErrorToast,
  showToast,
  tryWithToast,
} from '../../design-system'
import { useText } from '../../l10n'
import { copyHashtag, hashtag, openPictureShareSheet, SharePicture, SharePreview } from '../share'
import styles from './posted-photo.module.css'
import { PublicSoonNotice } from './public-soon-notice'

const mascotAnimation = { intro: ['joy', 'wink'], loop: [3000, 'joy'] } as const

interface PostedPhotoProps {
  /** Public URL of the post; null until it is approved. */
  link: string | null
  photo: Blob
  ideaName: string
  ideaImageUrl: string
  /** Deletes the post and starts the camera again. Rejects if deleting fails. */
  onRetake: () => Promise<void>
  onDone: () => void
}

/**
 * Shown after posting a photo. The picture for sharing is created in advance, so that sharing takes one tap.
 */
export function PostedPhoto({ link, photo, ideaName, ideaImageUrl, onRetake, onDone }: PostedPhotoProps) {
  const t = useText()
  const [picture, setPicture] = useState<SharePicture | null>(null)
  const photoCard = useRef<HTMLDivElement>(null)
  const [isDeleting, setDeleting] = useState(false)
  const [isSharingStory, setSharingStory] = useState(false)
  useEffect(() => {
    SharePicture.create({ photo, title: ideaName, ideaImageUrl }).then(setPicture, (error: unknown) =>
      console.warn('The picture for sharing could not be created:', error),
    )
  }, [photo, ideaName, ideaImageUrl])

  /** The photo flies to the profile tab, where the user can find it from now on. */
  const finish = async () => {
    if (photoCard.current) await flyToTab(photoCard.current, 'profile')
    onDone()
  }
  const shareStory = async () => {
    setSharingStory(true)
    try {
      if ((await picture?.share('tall')) === 'saved') showToast(t('Saved'))
    } catch {
      showErrorToast()
    }
    setSharingStory(false)
  }
  const share = () => {
    const build = { loadPhoto: async () => photo, title: ideaName, ideaImageUrl }
    void openPictureShareSheet({ ...build, link, picture: picture ?? undefined })
  }
  const retake = async () => {
    const isConfirmed = await openConfirmDialog({
      title: t('Delete that post and retake a photo?'),
      confirmLabel: t('Delete photo'),
      isDestructive: true,
      isDark: true,
      isInRow: true,
    })
    if (!isConfirmed) return
    setDeleting(true)
    if (!(await tryWithToast(onRetake()))) setDeleting(false)
  }

  return (
    <section className={styles.page} data-testid="craftPosted">
      <header className={styles.head}>
        <h1 className={styles.title}>{t('Hooray!')}</h1>
        <p className={styles.text}>{t('Good job! Wanna share it with friends now?')}</p>
      </header>
      <div className={styles.stage}>
        <div ref={photoCard} className={styles.photoCard}>
          <BrickBurst />
          <Mascot size={92} pose="down" animation={mascotAnimation} className={styles.mascot} />
          <SharePreview picture={picture} format="square" className={styles.picture} />
        </div>
      </div>
      <PublicSoonNotice
        className={link ? styles.hiddenNotice : styles.notice}
        isDeleting={isDeleting}
        onDelete={() => void retake()}
      />
      <Appear delayMs={600} className={styles.postedRow}>
        <Icon name="checkmark-s" size={16} colour="var(--orange)" />
        {t('Posted')}
        <Pressable className={styles.copy} onClick={() => void copyHashtag()}>
          {hashtag}
          <Icon name="copy-s" size={16} />
        </Pressable>
      </Appear>
      <footer className={styles.bottom}>
        <RoundIconButton
          size="m"
          tone="ink"
          icon="return-m"
          label={t('Retake photo')}
          isLoading={isDeleting}
          onClick={() => void retake()}
        />
        <RoundIconButton
          size="m"
          tone="ink"
          icon="social-instagram"
          label="Instagram"
          disabled={!picture}
          isLoading={isSharingStory}
          onClick={() => void shareStory()}
        />
        <PrimaryButton icon="share-m" className={styles.share} onClick={share}>
          {t('Share')}
        </PrimaryButton>
        <RoundIconButton
          size="m"
          tone="white"
          icon="checkmark-maxi-m"
          label={t('Done')}
          data-testid="builderPostingDoneButton"
          onClick={() => void finish()}
        />
      </footer>
    </section>
  )
}
