import { route } from '../../core/navigation/route'
import { CaptureControls } from './capture-controls'
import { ScanCameraBloc } from './scan-camera-bloc'
import { ScannerBloc } from './scanner-bloc'
import styles from './scanner-page.module.css'
import { Viewfinder } from './viewfinder/viewfinder'

export const scannerRoute = route('/scanner', {
  open: (_services: object, { mode = 'single' }) => ({
    scanner: new ScannerBloc(mode),
    camera: new ScanCameraBloc(mode),
  }),
  page: ScannerPage,
})

function ScannerPage({ scanner, camera }: { scanner: ScannerBloc; camera: ScanCameraBloc }) {
  return (
    <div className={styles.scanner} data-testid="scannerScreen">
      <div className={styles.place}>
        <div className={styles.viewfinder}>
          <Viewfinder
            scanner={scanner}
            camera={camera}
            onRevealStart={() => {}}
            onPickFromGallery={() => {}}
          />
        </div>
      </div>
      <CaptureControls
        scanner={scanner}
        camera={camera}
        onStartScanning={() => {}}
        onPickFromGallery={() => {}}
        onRetake={() => {}}
        onContinue={() => {}}
      />
    </div>
  )
}
