import { AppImage, Cell, openActionMenu, showErrorToast } from '../../design-system'
import { useText } from '../../l10n'
import { canShareLink, copyText, shareLink } from '../../platform/share'
import styles from './link-share-sheet.module.css'
import { showLinkCopiedToast } from './link-copied-toast'

export interface SharedLink {
  readonly link: string
  /** Name of what the link opens, such as an idea's name or "@" and a user's name. */
  readonly title: string
  readonly imageUrl: string
  /** Determines the shape of the image. */
  readonly kind: 'idea' | 'photo' | 'profile'
}

/** Lets the user copy a link or share it with another app. Resolves once the sheet has closed. */
export async function openLinkShareSheet(shared: SharedLink): Promise<void> {
  await openActionMenu((close) => <ShareActions link={shared.link} onDone={close} />, {
    label: shared.title,
    header: <SharedLinkHeader {...shared} />,
  })
}

function SharedLinkHeader({ link, title, imageUrl, kind }: SharedLink) {
  return (
    <div className={styles.header}>
      <AppImage src={imageUrl} alt="" width={40} height={40} className={styles[kind]} />
      <div className={styles.words}>
        <h2 className={styles.title}>{title}</h2>
        <p className={styles.link}>{link.replace(/^https?:\/\//, '')}</p>
      </div>
    </div>
  )
}

interface ShareActionsProps {
  link: string
  onDone: () => void
}

function ShareActions({ link, onDone }: ShareActionsProps) {
  const t = useText()

  const copy = async () => {
    await copyText(link)
    showLinkCopiedToast()
    return true
  }
  const share = async () => (await shareLink(link)) === 'shared'

  /**
   * Keeps the sheet open if the user cancels the native share dialog: they may still want to copy the link.
   */
  const closeAfter = async (action: () => Promise<boolean>) => {
    try {
      if (await action()) onDone()
    } catch {
      showErrorToast()
    }
  }

  return (
    <>
      <Cell icon="link-m" onClick={() => void closeAfter(copy)}>
        {t('Copy link')}
      </Cell>
      {canShareLink(link) && (
        <Cell icon="menu-m" onClick={() => void closeAfter(share)}>
          {t('More...')}
        </Cell>
      )}
    </>
  )
}
