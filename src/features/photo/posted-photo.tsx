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

const cheers = { intro: ['joy', 'wink'], loop: [3000, 'joy'] } as const

interface PostedPhotoProps {
  /** Of the post; null while only its author sees it. */
  link: string | null
  photo: Blob
  ideaName: string
  ideaImageUrl: string
  /** Gives whether the post is gone. */
  onRetake: () => Promise<void>
  onDone: () => void
}

/** The photo is out. The picture that can be sent is made already, so sharing is one tap. */
export function PostedPhoto({ link, photo, ideaName, ideaImageUrl, onRetake, onDone }: PostedPhotoProps) {
  const t = useText()
  const [picture, setPicture] = useState<SharePicture | null>(null)
  const print = useRef<HTMLDivElement>(null)
  const [isDeleting, setDeleting] = useState(false)
  const [isSending, setSending] = useState(false)
  useEffect(() => {
    SharePicture.create({ photo, title: ideaName, ideaImageUrl }).then(setPicture, (error: unknown) =>
      console.warn('The picture could not be made:', error),
    )
  }, [photo, ideaName, ideaImageUrl])

  /** It shows where the photo is found from now on. */
  const leave = async () => {
    if (print.current) await flyToTab(print.current, 'profile')
    onDone()
  }
  const sendStory = async () => {
    setSending(true)
    try {
      if ((await picture?.share('tall')) === 'saved') showToast(t('Saved'))
    } catch {
      showErrorToast()
    }
    setSending(false)
  }
  const share = () => {
    const build = { photo: async () => photo, title: ideaName, ideaImageUrl }
    void openPictureShareSheet({ ...build, link, picture: picture ?? undefined })
  }
  const retake = async () => {
    const isWanted = await openConfirmDialog({
      title: t('Delete that post and retake a photo?'),
      confirmLabel: t('Delete photo'),
      isDestructive: true,
      isDark: true,
      isInRow: true,
    })
    if (!isWanted) return
    setDeleting(true)
    if (!(await tryWithToast(onRetake()))) setDeleting(false)
  }

  return (
    <section className={styles.page} data-testid="craftPosted">
      <header className={styles.head}>
        <h1 className={styles.title}>{t('Hooray!')}</h1>
        <p className={styles.text}>{t('Good job! Wanna share it with friends now?')}</p>
      </header>
      <div className={styles.place}>
        <div ref={print} className={styles.print}>
          <BrickBurst />
          <Mascot size={92} pose="down" animation={cheers} className={styles.mascot} />
          <SharePreview picture={picture} format="square" className={styles.picture} />
        </div>
      </div>
      <PublicSoonNotice
        className={link ? styles.past : styles.soon}
        isDeleting={isDeleting}
        onDelete={() => void retake()}
      />
      <Appear delayMs={600} className={styles.tag}>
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
          isLoading={isSending}
          onClick={() => void sendStory()}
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
          onClick={() => void leave()}
        />
      </footer>
    </section>
  )
}
