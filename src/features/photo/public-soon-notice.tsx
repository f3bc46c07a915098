import { Pressable } from '../../design-system'
import { useText } from '../../l10n'
import styles from './public-soon-notice.module.css'

interface PublicSoonNoticeProps {
  className?: string
  isDeleting: boolean
  onDelete: () => void
}

/** Asks the author to check the photo for faces, because nobody reviews it before it becomes public. */
export function PublicSoonNotice({ className, isDeleting, onDelete }: PublicSoonNoticeProps) {
  const t = useText()
  return (
    <p className={className}>
      {t('Soon everyone here can see it. A face in it?')}{' '}
      <Pressable className={styles.deleteButton} disabled={isDeleting} onClick={onDelete}>
        {t('Delete it now.')}
      </Pressable>
    </p>
  )
}
