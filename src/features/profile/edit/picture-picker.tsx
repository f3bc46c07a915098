import { AppImage, Cell, Icon, Loader, openActionMenu, Pressable } from '../../../design-system'
import { text, useText } from '../../../l10n'
import { preparePhoto, toBase64 } from '../../../platform/photo'
import { pickImage } from '../../../platform/pick-image'
import styles from './picture-picker.module.css'

interface PicturePickerProps {
  /** Empty without one. */
  pictureUrl: string
  isUpdating?: boolean
  onTap: () => void
  className?: string
}

export function PicturePicker({ pictureUrl, isUpdating, onTap, className }: PicturePickerProps) {
  const t = useText()
  return (
    <Pressable
      className={className ? `${styles.picture} ${className}` : styles.picture}
      aria-label={pictureUrl ? t('Change photo') : t('Add photo')}
      aria-busy={isUpdating || undefined}
      onClick={onTap}
    >
      {isUpdating ? (
        <Loader />
      ) : pictureUrl ? (
        <AppImage src={pictureUrl} alt="" fit="cover" width="100%" height="100%" />
      ) : (
        <Icon name="plus-l" />
      )}
    </Pressable>
  )
}

/** Asks for a new picture. Gives `null` when the user wants none any more, and nothing when they turn back. */
export async function choosePicture(hasPicture: boolean): Promise<File | null | undefined> {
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
          <Cell icon="delete-m" onClick={() => close('none')}>
            {t('Remove photo')}
          </Cell>
        )}
      </>
    ),
    { label: t('Change photo') },
  )
  if (source === 'none') return null
  return source && ((await pickImage(source)) ?? undefined)
}

/** Upright, without hidden details, and no larger than a profile ever shows it. */
export async function encodePicture(file: File): Promise<string> {
  return toBase64((await preparePhoto(file, { mostWidth: 1080 })).blob)
}
