import { useState } from 'react'
import { throwUnlessApiError } from '../../../core/api/api'
import { countBricks, type ScanSummary } from '../../../core/models/scan-summary'
import type { PickServices } from '../../../core/services'
import { openSupportMail, type SupportServices } from '../../../core/settings/support-mail'
import {
  Cell,
  Icon,
  type IconName,
  Loader,
  openSheet,
  showErrorToast,
  TextButton,
} from '../../../design-system'
import { type Text, getText, useText } from '../../../l10n'
import { saveFile, shareFile } from '../../../platform/share'
import styles from './export-sheet.module.css'
import { exportPartList, type PartsExportType } from './part-list'

export type ExportServices = PickServices<'rest'> & SupportServices

const formats: readonly { name: PartsExportType; icon: IconName; title: Text; text: Text }[] = [
  { name: 'vurorevizi', icon: 'kirpich_s', title: 'Stavlin', text: 'All the info, including scan names' },
  { name: 'rebrickable', icon: 'parts-site', title: 'Rebrickable', text: 'Adapted for import' },
]

/**
 * Lets the user choose a format, and shares the part list of the pockets as a file. Returns false if the user
 * closes the sheet instead.
 */
export async function openExportSheet(
  services: ExportServices,
  pockets: readonly ScanSummary[],
): Promise<boolean> {
  const file = await openSheet<File>(
    (close) => <ExportSheet services={services} pockets={pockets} onDone={close} />,
    { label: getText()('Export parts'), background: 'grey' },
  )
  if (!file) return false
  // The share dialogs of computers can't save a file. Browsers open them only shortly after a tap: if the
  // server took too long, the file is downloaded.
  if (matchMedia('(pointer: fine)').matches) saveFile(file)
  else if ((await shareFile(file).catch(() => saveFile(file))) === 'cancelled') return false
  return true
}

interface ExportSheetProps {
  services: ExportServices
  pockets: readonly ScanSummary[]
  onDone: (file: File) => void
}

function ExportSheet({ services, pockets, onDone }: ExportSheetProps) {
  const t = useText()
  const [step, setStep] = useState<PartsExportType | 'choice' | 'error'>('choice')
  const isLoading = step !== 'choice' && step !== 'error'
  const bricks = countBricks(pockets)

  const exportAs = async (format: PartsExportType) => {
    setStep(format)
    try {
      const ids = pockets.map(({ id }) => id)
      onDone(await exportPartList(services.rest, format, ids))
    } catch (error) {
      setStep('error')
      throwUnlessApiError(error)
    }
  }
  const giveFeedback = async () => {
    if (!(await openSupportMail(services))) showErrorToast()
  }
  const statusTexts = {
    choice: t('pocketsAndBricksCount', { pockets: pockets.length, bricks }),
    vurorevizi: t('Generating a file…'),
    rebrickable: t('Generating a file for Rebrickable…'),
    error: t('Something went wrong'),
  }

  return (
    <div className={styles.sheet}>
      <header className={styles.header}>
        <span className={styles.fileIcon}>
          {isLoading ? <Loader size="m" /> : <Icon name="csv" size={32} />}
        </span>
        <div>
          <h2 className="regular-23">{t('Export parts')}</h2>
          <p className={styles.status} role={step === 'error' ? 'alert' : 'status'}>
            {statusTexts[step]}
          </p>
        </div>
      </header>
      <div inert={isLoading}>
        <p className={styles.description}>
          {t(
            'All your parts info in one CSV file. You can turn it into a spreadsheet or import into other platforms.',
          )}
        </p>
        <div className={styles.formats}>
          {formats.map((format) => (
            <Cell key={format.name} icon={format.icon} hasArrow onClick={() => void exportAs(format.name)}>
              {t(format.title)}
              <span className={styles.formatHint}>{t(format.text)}</span>
            </Cell>
          ))}
        </div>
      </div>
      <p className={styles.beta}>
        {t('This feature is in Beta. Please, ')}
        <TextButton className={styles.feedback} onClick={() => void giveFeedback()}>
          {t('Share your feedback.')}
        </TextButton>
      </p>
    </div>
  )
}
