import type { AppStatusBloc } from '../core/settings/app-status-bloc'
import { useStateOf } from '../core/use-state-of'
import { AppImage } from '../design-system/image/app-image'
import { Pressable } from '../design-system/pressable/pressable'
import { useText } from '../l10n'
import { updateNow } from '../platform/app-update'
import styles from './block-overlay.module.css'

/** Covers the app while the server blocks this version. */
export function BlockOverlay({ status }: { status: AppStatusBloc }) {
  const t = useText()
  const info = useStateOf(status, ({ blockInfo }) => blockInfo)
  return (
    <div className={styles.overlay} role="alertdialog" aria-modal aria-label={info?.title}>
      {info?.imageUrl && <AppImage src={info.imageUrl} alt="" className={styles.picture} />}
      {info?.title && <h1 className="medium-23">{info.title}</h1>}
      {info?.message && <p className={styles.message}>{info.message}</p>}
      {info?.isLiftedByUpdate && (
        <Pressable className={styles.update} onClick={() => void updateNow()}>
          {t('Update')}
        </Pressable>
      )}
    </div>
  )
}
