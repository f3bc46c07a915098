import { bindCameraToPage } from '../../core/navigation/bind-camera-to-page'
import type { ScannerArguments } from '../../core/navigation/open-scanner'
import { route } from '../../core/navigation/route'
import { onChange } from '../../core/state-holder'
import { startPhotoWorker } from '../../platform/photo'
import { ScanAnalytics } from './scan/scan-analytics'
import { ScanCameraBloc } from './camera/scan-camera-bloc'
import { ScanProgress } from './scan/scan-progress'
import { ScannerBloc } from './scan/scanner-bloc'
import { ScannerPage } from './scanner-page'
import { playScanSounds } from './scan/sounds'

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/scanner': ScannerArguments
  }
}

export const scannerRoute = route('/scanner', {
  open: (services, args) => {
    const { mode = 'single', source, forceHowTo, isDemo } = args
    const { analytics, sounds } = services
    startPhotoWorker()
    const scanner = new ScannerBloc(services, new ScanAnalytics(analytics, source), mode)
    const camera = new ScanCameraBloc(services, mode)
    scanner.onClose(
      onChange(
        camera,
        (state) => state.photo,
        (photo) => photo && void scanner.scanPhotoSubmitted(photo),
      ),
    )
    const progress = new ScanProgress(scanner)
    playScanSounds(sounds, scanner, camera)

    bindCameraToPage(camera, '/scanner', services)
    void scanner
      .draftRequested(isDemo ?? false)
      .then((photo) =>
        photo
          ? camera.photoRestored(photo)
          : camera.scannerOpened(forceHowTo, isDemo ? { kind: 'demoImage' } : undefined),
      )
    return { scanner, camera, progress }
  },
  page: ScannerPage,
})
