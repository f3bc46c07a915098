import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { testServices } from '../../../core/testing'
import { CameraError } from '../../../platform/camera'
import { ScanCameraBloc } from './scan-camera-bloc'
import type { ScannerMode } from '../scan/scanner-state'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const settle = () => vi.advanceTimersByTimeAsync(500)
const howToSeen = { scanFirstLaunchKey: 'true', pomScanFirstLaunchKey: 'true' }
const file = new Blob(['pile'])

/**
 * Creates a `ScanCameraBloc` for a fake phone, which records whether its cameras and pictures were closed.
 */
function openPhone({ mode = 'single' as ScannerMode, stored = howToSeen as Record<string, string> } = {}) {
  const cameras: { close: () => void; isOpen: boolean; reportLost: () => void }[] = []
  const stills: { isOpen: boolean }[] = []
  const phone = {
    tilt: undefined as unknown as (reading: object) => void,
    openCamera: async () => {
      const camera = {
        isOpen: true,
        close: () => void (camera.isOpen = false),
        firstFrame: Promise.resolve(),
        reportLost: () => {},
        onLost: (listener: () => void) => (camera.reportLost = listener),
        takePhoto: async () => ({}),
      }
      cameras.push(camera)
      return camera
    },
    preparePhoto: async (_source: object, _options: object, preview: { show: (still: object) => void }) => {
      const still = { isOpen: true, close: () => void (still.isOpen = false) }
      stills.push(still)
      preview.show(still)
      return file
    },
    onAccelerometerReading: (listener: (reading: object) => void) => {
      phone.tilt = listener
      return () => {}
    },
    readScanImage: async () => file,
  }
  const services = testServices(stored)
  const holder = new ScanCameraBloc(services, mode, phone as never)
  return { holder, phone, cameras, stills, storedPreferences: services.storedPreferences }
}

describe('the first scan', () => {
  it.each([
    ['single', 'scanFirstLaunchKey'],
    ['multiscan', 'pomScanFirstLaunchKey'],
  ] as const)('in mode %s explains how to scan before the camera opens', async (mode, key) => {
    const { holder, cameras, storedPreferences } = openPhone({ mode, stored: {} })
    void holder.scannerOpened()
    await settle()
    expect(holder.state).toMatchObject({ needsHowTo: true, status: 'initial' })
    expect(cameras).toHaveLength(0)
    // A user who goes back before reading the explanation sees it again next time.
    expect(storedPreferences.has(key)).toBe(false)

    holder.howToShown()
    const reopened = openPhone({ mode, stored: { [key]: storedPreferences.get(key)! } })
    void reopened.holder.scannerOpened()
    await settle()
    expect(reopened.holder.state).toMatchObject({ needsHowTo: false, status: 'ready' })
  })

  it('of the demo photo starts without an explanation', async () => {
    const { holder, cameras } = openPhone({ stored: {} })
    await holder.scannerOpened(false, { kind: 'demoImage' })
    expect(holder.state).toMatchObject({ needsHowTo: false, status: 'captureSuccess' })
    expect(holder.state.photo).toMatchObject({ isDemo: true, isFromFile: true, tilt: null })
    expect(cameras).toHaveLength(0)
  })
})

describe('the camera', () => {
  it('takes a photo together with the current tilt, then closes until the next photo', async () => {
    const { holder, phone, cameras, stills } = openPhone()
    await holder.scannerOpened()
    phone.tilt({ x: 0, y: 1, z: 9 })
    const taking = holder.photoCaptureRequested()
    phone.tilt({ x: 9, y: 0, z: 0 })
    await taking
    expect(holder.state.photo).toMatchObject({ isFromFile: false, tilt: { x: 0, y: 1, z: 9 } })
    expect(cameras.map(({ isOpen }) => isOpen)).toEqual([false])

    await holder.cameraStartRequested()
    expect(holder.state).toMatchObject({ status: 'ready', photo: null, still: null })
    expect(stills.map(({ isOpen }) => isOpen)).toEqual([false])
    holder.close()
    expect(cameras.map(({ isOpen }) => isOpen)).toEqual([false, false])
  })

  it('takes no photo before it is ready, and no two at once', async () => {
    const { holder, stills } = openPhone()
    await holder.photoCaptureRequested()
    expect(holder.state.status).toBe('initial')
    await holder.scannerOpened()
    await Promise.all([holder.photoCaptureRequested(), holder.photoCaptureRequested()])
    expect(stills).toHaveLength(1)
  })

  it('is released while the page is hidden, and not opened for a closed page', async () => {
    const { holder, cameras } = openPhone()
    await holder.scannerOpened()
    holder.visibilityChanged(false)
    expect(cameras[0]!.isOpen).toBe(false)
    holder.visibilityChanged(true)
    await settle()
    expect(holder.state.status).toBe('ready')
    holder.close()
    await holder.cameraStartRequested()
    expect(cameras).toHaveLength(2)
  })

  it.each(['denied', 'missing', 'busy'] as const)(
    'reports that it is %s, and can be opened again',
    async (problem) => {
      const { holder, phone } = openPhone()
      const { openCamera } = phone
      phone.openCamera = () => Promise.reject(new CameraError(problem))
      await holder.scannerOpened()
      expect(holder.state).toMatchObject({ status: 'failure', problem })
      phone.openCamera = openCamera
      // The user returns from the settings, where the camera was allowed.
      holder.visibilityChanged(false)
      holder.visibilityChanged(true)
      await settle()
      expect(holder.state).toMatchObject({ status: 'ready', problem: null })
    },
  )

  it('reports when another app takes it', async () => {
    const { holder, cameras } = openPhone()
    await holder.scannerOpened()
    cameras[0]!.reportLost()
    expect(holder.state).toMatchObject({ status: 'failure', problem: 'busy' })
  })
})

describe('a chosen photo', () => {
  it('that can’t be read causes an error', async () => {
    const { holder, phone } = openPhone()
    phone.preparePhoto = () => Promise.reject(new Error('No picture'))
    await holder.scanImageChosen({ kind: 'customImage', file })
    expect(holder.state).toMatchObject({ status: 'failure', problem: 'photo', photo: null })
  })

  it('that is ready too late does not replace a newer one', async () => {
    const { holder, phone, stills } = openPhone()
    let read!: (file: Blob) => void
    phone.readScanImage = () => new Promise((resolve) => (read = resolve))
    const first = holder.scanImageChosen({ kind: 'demoImage' })
    phone.readScanImage = async () => file
    await holder.scanImageChosen({ kind: 'customImage', file })
    read(file)
    await first
    expect(holder.state.photo).toMatchObject({ isDemo: false })
    expect(stills.map(({ isOpen }) => isOpen)).toEqual([true, false])
  })
})
