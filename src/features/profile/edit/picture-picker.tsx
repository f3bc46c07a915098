import { throwUnlessApiError } from '../../../core/api/api'
import { useStateOf } from '../../../core/use-state-of'
import {
  AppImage,
  Cell,
  FinalCell,
  Icon,
  Loader,
  MessageBlock,
  openActionMenu,
  Pressable,
  showFailure,
  showToast,
} from '../../../design-system'
import { text, useText } from '../../../l10n'
import { preparePhoto, UnreadablePhoto } from '../../../platform/photo'
import { pickImage } from '../../../platform/pick-image'
import type { UserProfileBloc } from '../profile-bloc'
import styles from './picture-picker.module.css'

/** In pixels. No profile ever shows more. */
const mostWidth = 1080

interface PicturePickerProps {
  profile: UserProfileBloc
  /** Empty without one. */
  pictureUrl: string
  /** Others see this until there is one. */
  drawnUrl?: string
  className?: string
}

export function PicturePicker({ profile, pictureUrl, drawnUrl, className }: PicturePickerProps) {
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
          {drawnUrl && <AppImage src={drawnUrl} alt="" fit="cover" className={styles.drawn} />}
          <Icon name="plus-l" />
        </>
      )}
    </Pressable>
  )
}

/** Asks for a new picture, and shows it to others from then on. */
export async function changePicture(profile: UserProfileBloc): Promise<void> {
  const file = await choosePicture(!!profile.state.user?.pictureUrl)
  if (file === undefined) return
  try {
    await profile.updatePicture(file && preparePhoto(file, { mostWidth }))
  } catch (error) {
    if (error instanceof UnreadablePhoto) return showToast(text()('This photo can’t be opened'))
    showFailure(error)
    throwUnlessApiError(error)
  }
}

/** Gives `null` when the user wants none any more, and nothing when they turn back. */
async function choosePicture(hasPicture: boolean): Promise<File | null | undefined> {
  const t = text()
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
          <FinalCell icon="delete-m" onClick={() => close('none')}>
            {t('Remove photo')}
          </FinalCell>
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
