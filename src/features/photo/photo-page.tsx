import { type ReactNode, useEffect } from 'react'
import type { ToggleOutcome } from '../../core/optimistic-toggles'
import { useStateOf } from '../../core/use-state-of'
import {
  Appear,
  Bitmap,
  CameraErrorState,
  Cell,
  FrostedButton,
  HiddenTapArea,
  IconButton,
  Loader,
  Mascot,
  MessageBlock,
  openActionMenu,
  PrimaryButton,
  RoundIconButton,
  ShutterButton,
  showToast,
} from '../../design-system'
import { type Text, useText } from '../../l10n'
import { pickImage } from '../../platform/pick-image'
import { keepAwake, setStatusBar } from '../../platform/screen'
import { CameraSquare } from './camera-square'
import type { CraftPhotoBloc } from './photo-bloc'
import styles from './photo-page.module.css'

interface PhotoPageTexts {
  /** What the mascot says before the photo is taken. */
  aim: Text
  /** What the mascot says about the photo. */
  taken: Text
  /** Shown during the upload. */
  posting: Text
  /** Error message if the idea or puzzle was deleted before the photo was posted. */
  gone: Text
}

interface PhotoPageProps<Saved> {
  photo: CraftPhotoBloc<Saved>
  /**
   * Shows in 100 × 100 pixels what the user has built: the picture of the idea, or an icon for a puzzle,
   * because its solution is secret.
   */
  target: ReactNode
  texts: PhotoPageTexts
  submitLabel: Text
  /** Informs the user who will see the photo. */
  privacyNotice: Text
  /** Whether the user may choose an existing photo instead. */
  allowsUpload?: boolean
  onClose: () => void
}

/** Page for taking, checking and posting a square photo of a finished build. */
export function PhotoPage<Saved>({
  photo,
  target,
  texts,
  submitLabel,
  privacyNotice,
  allowsUpload,
  onClose,
}: PhotoPageProps<Saved>) {
  const t = useText()
  const { status, problem, camera, still, quarterTurns, postStatus, sentPercent } = useStateOf(photo)
  const isTaken = status === 'captureSuccess'
  const isPosting = postStatus === 'loading'

  useEffect(() => keepAwake(), [])
  useEffect(() => setStatusBar('#000'), [])

  const submit = async () => {
    let outcome: ToggleOutcome | 'forbidden' = 'error'
    try {
      outcome = await photo.photoSubmitted()
    } finally {
      const failures = {
        gone: texts.gone,
        forbidden: 'This account can no longer show anything to others',
        error: photo.isClosed
          ? 'Your photo isn’t sent yet. Go back to its camera to try again'
          : 'Something went wrong. Try again',
      } as const
      if (outcome !== 'saved') showToast(t(failures[outcome]))
    }
    if ((outcome === 'gone' || outcome === 'forbidden') && !photo.isClosed) onClose()
  }
  const choose = async () => {
    const file = await pickImage()
    if (file) await photo.photoPicked(file)
  }

  return (
    <section className={styles.page} data-testid="craftPhotoScreen">
      <header className={styles.top}>
        <HiddenTapArea
          requiredTaps={5}
          testId="craftTestMenuBtn"
          onUnlock={() => void chooseTestPhoto(photo)}
        />
        <IconButton icon="close-M-thin-enlarged" label={t('Close')} onClick={onClose} />
      </header>

      <div className={styles.stage}>
        <div className={styles.target}>{target}</div>
        <div className={styles.square}>
          {camera && <CameraSquare camera={camera} />}
          {still && (
            <Bitmap
              picture={still}
              className={styles.still}
              style={{ rotate: `${quarterTurns * -90}deg` }}
              // Postpones updates of the app, because they reload the page and the photo would be lost. After
              // a failed upload, the photo is saved on the device, so the app may update.
              data-unsaved={postStatus !== 'error' || undefined}
            />
          )}
          {isTaken && !isPosting && (
            <FrostedButton
              icon="rotate-left-m"
              label={t('Rotate photo')}
              className={styles.rotate}
              onClick={() => photo.photoRotated()}
            />
          )}
          {isPosting && (
            <output className={styles.posting}>
              <Loader />
              {sentPercent === null ? t(texts.posting) : `${t('Sending the photo')} ${sentPercent}%`}
            </output>
          )}
          {problem && (
            <CameraErrorState
              problem={problem}
              subject="build"
              onRetry={() => void photo.cameraStartRequested()}
              onPickFromGallery={() => void choose()}
            />
          )}
        </div>
        <Appear key={String(isTaken)} className={styles.hint}>
          <Mascot size={32} idleClip="blink" />
          {t(isTaken ? texts.taken : texts.aim)}
        </Appear>
      </div>

      <footer className={styles.bottom}>
        <p className={styles.warning} data-shown={isTaken || undefined}>
          {t(privacyNotice)}
        </p>
        {isTaken ? (
          <>
            <RoundIconButton
              key="retake"
              size="m"
              tone="ink"
              icon="return-m"
              label={t('Retake photo')}
              disabled={isPosting}
              onClick={() => void photo.retakeRequested()}
            />
            <PrimaryButton
              className={styles.post}
              isLoading={isPosting}
              data-testid="pzlResultSubmitButton"
              onClick={() => void submit()}
            >
              {t(postStatus === 'error' ? 'Try again' : submitLabel)}
            </PrimaryButton>
          </>
        ) : (
          <>
            {allowsUpload ? (
              <RoundIconButton
                size="m"
                tone="ink"
                icon="photo-library-m"
                label={t('Choose from library')}
                onClick={() => void choose()}
              />
            ) : (
              <span />
            )}
            {!problem && (
              <ShutterButton
                label={t('Take photo')}
                disabled={status !== 'ready'}
                onClick={() => void photo.photoTakeRequested()}
              />
            )}
          </>
        )}
      </footer>
    </section>
  )
}

/** Lets testers without a camera use a blank picture. */
async function chooseTestPhoto(photo: { photoPicked(file: Blob): Promise<void> }): Promise<void> {
  const title = 'Select craft photo for debug purposes'
  const isConfirmed = await openActionMenu<boolean>(
    (close) => (
      <Cell isCentred data-testid="craftTestPhotoButton" onClick={() => close(true)}>
        Empty image
      </Cell>
    ),
    { label: title, header: <MessageBlock text={title} isSmall />, isDark: true },
  )
  if (!isConfirmed) return
  const canvas = new OffscreenCanvas(1200, 1200)
  const context = canvas.getContext('2d')!
  context.fillStyle = '#ccc4bc'
  context.fillRect(0, 0, 1200, 1200)
  await photo.photoPicked(await canvas.convertToBlob())
}
