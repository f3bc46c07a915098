import type { PickServices } from '../../../core/services'
import { useStateOf } from '../../../core/use-state-of'
import { Icon, openSheet, PrimaryButton, cameraErrorTexts, CameraPreview } from '../../../design-system'
import { getText, useText } from '../../../l10n'
import { CodeReaderBloc } from './code-reader-bloc'
import styles from './code-reader.module.css'

/**
 * Reads a link from a QR code with the camera. Returns the last path segment of the link, or undefined if the
 * user closes the sheet.
 */
export async function openCodeReader(services: PickServices<'status'>): Promise<string | undefined> {
  let closeWithCode: (code: string) => void
  const reader = new CodeReaderBloc(services, (code) => closeWithCode(code))
  const code = await openSheet<string>(
    (close) => {
      closeWithCode = close
      return <CodeReader reader={reader} />
    },
    { label: getText()('Receive scans'), background: 'grey', isFullHeight: true },
  )
  reader.close()
  return code
}

const errorTexts: typeof cameraErrorTexts = {
  ...cameraErrorTexts,
  missing: ['No camera found', 'Or open the link you were sent'],
}

function CodeReader({ reader }: { reader: CodeReaderBloc }) {
  const t = useText()
  const { camera, isReady, problem } = useStateOf(reader)
  const [title, advice] = problem
    ? errorTexts[problem]
    : (['Receive scans', 'Point at a QR code to import scans\nfrom someone else’s account'] as const)
  return (
    <div className={styles.reader}>
      <div className={styles.preview} data-ready={isReady || undefined}>
        {camera && <CameraPreview camera={camera} className={styles.video} />}
        <Icon name="target-ic" size={120} className={styles.target} />
      </div>
      <div role={problem ? 'alert' : undefined} className={styles.texts}>
        <h2 className="regular-27">{t(title)}</h2>
        <p className={styles.advice}>{t(advice)}</p>
      </div>
      {problem && (
        <PrimaryButton size="m" tone="ink" onClick={() => void reader.cameraStartRequested()}>
          {t('Try again')}
        </PrimaryButton>
      )}
    </div>
  )
}
