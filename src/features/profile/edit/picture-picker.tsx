import { throwUnlessApiError } from '../../../core/api/api'
import { useStateOf } from '../../../core/use-state-of'
import {
  AppImage,
  Cell,
  DestructiveCell,
  Icon,
  Loader,
  MessageBlock,
  openActionMenu,
  Pressable,
  showErrorToast,
  showToast,
} from '../../../design-system'
import { getText, useText } from '../../../l10n'
import { preparePhoto, UnreadablePhotoError } from '../../../platform/photo'
import { pickImage } from '../../../platform/pick-image'
import type { UserProfileBloc } from '../profile-bloc'
import styles from './picture-picker.module.css'

/** Profile pictures are reduced to this width, because no page shows them larger. */
const maxWidthPx = 1080

interface PicturePickerProps {
  profile: UserProfileBloc
  /** Empty if the user has no picture. */
  pictureUrl: string
  /** Generated picture that others see as long as the user has chosen none. */
  avatarUrl?: string
  className?: string
}

export function PicturePicker({ profile, pictureUrl, avatarUrl, className }: PicturePickerProps) {
  const t = useText()
  const isUpdating = useStateOf(profile, ({ isPictureUpdating }) => isPictureUpdating)
  const sentPercent = useStateOf(profile, (state) => state.sentPercent)
  return (
    <Pressable
      className={className ? `${styles.picture} ${className}` : styles.picture}
      aria-label={pictureUrl ? t('Change photo') : t('Add photo')}
      aria-busy={isUpdating || undefined}
      onClick={() => void changePicture(profile)}
    >
      {sentPercent !== null ? (
        <output className="medium-16">{sentPercent}%</output>
      ) : isUpdating ? (
        <Loader />
      ) : pictureUrl ? (
        <AppImage src={pictureUrl} alt="" fit="cover" width="100%" height="100%" />
      ) : (
        <>
          {avatarUrl && <AppImage src={avatarUrl} alt="" fit="cover" className={styles.avatar} />}
          <Icon name="plus-l" />
        </>
      )}
    </Pressable>
  )
}

/** Lets the user take, choose or remove a profile picture, and uploads it. */
export async function changePicture(profile: UserProfileBloc): Promise<void> {
  const file = await choosePicture(!!profile.state.user?.pictureUrl)
  if (file === undefined) return
  try {
    await profile.updatePicture(file && preparePhoto(file, { maxWidth: maxWidthPx }))
  } catch (error) {
    if (error instanceof UnreadablePhotoError) return showToast(getText()('This photo can’t be opened'))
    showErrorToast(error)
    throwUnlessApiError(error)
  }
}

/** Returns null if the user removes the picture, and undefined if they cancel. */
async function choosePicture(hasPicture: boolean): Promise<File | null | undefined> {
  const t = getText()
  const source = await openActionMenu<'camera' | 'library' | 'none'>(
    (close) => (
      <>
        <Cell icon="camera-m-maxi" onClick={() => close('camera')}>
          {t('Take photo')}
        </Cell>
        <Cell icon="photo-library-m" onClick={() => close('library')}>
          {t('Choose from library')}
        </Cell>
        {hasPicture && (
          <DestructiveCell icon="delete-m" onClick={() => close('none')}>
            {t('Remove photo')}
          </DestructiveCell>
        )}
      </>
    ),
    {
      label: t('Change photo'),
      header: <MessageBlock text={t('Everyone will see it. Leave out faces and names')} isSmall />,
    },
  )
  if (source === 'none') return null
  return source && ((await pickImage(source)) ?? undefined)
}
