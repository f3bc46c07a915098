import { encodeQR } from 'qr'
import { expect, it, vi } from 'vitest'
import { ApiError } from '../../../core/api/api'
import { StateHolder } from '../../../core/state-holder'
import { failOffline, testServices } from '../../../core/testing'
import { type Camera, CameraError } from '../../../platform/camera'
import { AcceptImport, PreviewImportScans } from '../operations.generated'
import { CodeReaderBloc } from './code-reader-bloc'
import { OfferedScansBloc } from './offered-scans-bloc'

const id = '0c2b3ff5-6f1e-4c0e-9d7c-0a4c6a3c1c11'

function offerScans() {
  const services = testServices()
  services.mockOperation(PreviewImportScans, () => ({
    scans_export_preview: [
      { total_parts: 12, media: { image_preview: { url: 'one.webp' } } },
      { total_parts: 30, media: null },
    ],
  }))
  const workshopModeChanged = vi.fn()
  const partsChanged = vi.fn()
  services.events.on('PartsChanged', partsChanged)
  const scans = { state: { exportGroups: {} }, load: async () => {} }
  const open = () =>
    new OfferedScansBloc({ ...services, scans, userParts: { workshopModeChanged } } as never, id)
  return { ...services, open, scans, partsChanged, workshopModeChanged }
}

it('shows the offered scans, and switches the workshop to pockets after accepting them', async () => {
  const { open, scans, mockOperation, partsChanged, workshopModeChanged } = offerScans()
  const offered = open()
  await vi.waitFor(() =>
    expect(offered.state.data).toEqual({ scanCount: 2, partCount: 42, imageUrls: ['one.webp', ''] }),
  )
  mockOperation(AcceptImport, () => ({ accept_scans_import: { success: false } }))
  // The user has offered the pockets on another phone.
  scans.load = async () => void (scans.state = { exportGroups: { [id]: [] } })
  await expect(offered.importAccepted()).rejects.toThrow(ApiError)
  expect(offered.isOwn).toBe(true)
  expect(partsChanged).not.toHaveBeenCalled()
  // After a network error, the bricks are reloaded, because the server may have moved the pockets all the
  // same.
  mockOperation(AcceptImport, failOffline)
  await expect(offered.importAccepted()).rejects.toThrow(ApiError)
  expect(partsChanged).toHaveBeenCalledTimes(1)
  expect(workshopModeChanged).not.toHaveBeenCalled()

  mockOperation(AcceptImport, () => ({ accept_scans_import: { success: true } }))
  await offered.importAccepted()
  expect(partsChanged).toHaveBeenCalledTimes(2)
  expect(workshopModeChanged).toHaveBeenCalledWith('multiscan')
})

it('distinguishes a finished transfer from one that can’t be loaded', async () => {
  const { open, mockOperation } = offerScans()
  mockOperation(PreviewImportScans, () => Promise.reject(new ApiError('Gone', 'refused', 'NOT_FOUND')))
  const gone = open()
  await vi.waitFor(() => expect(gone.state.data?.scanCount).toBe(0))
  mockOperation(PreviewImportScans, failOffline)
  const offline = open()
  await vi.waitFor(() => expect(offline.state).toEqual({ status: 'error', data: null }))
})

class Status extends StateHolder<{ visibility: 'foreground' | 'background' }> {
  setVisibility(visibility: 'foreground' | 'background'): void {
    this.emit({ visibility })
  }
}

/** Returns a camera frame that shows `text` as a QR code. */
function frameWithCode(text: string) {
  const cells = encodeQR(text, 'raw', { border: 4 })
  const scale = 6
  const size = cells.length * scale
  const data = new Uint8ClampedArray(size * size * 4)
  for (let index = 0; index < size * size; index++) {
    const isDark = cells[Math.floor(index / size / scale)]![Math.floor((index % size) / scale)]
    data.set(isDark ? [0, 0, 0, 255] : [255, 255, 255, 255], index * 4)
  }
  return { width: size, height: size, data } as ImageData
}

it('reads the last part of a link once, and opens the camera only while the app is visible', async () => {
  const frames: (ImageData | null)[] = [
    null,
    frameWithCode('https://stavlin.example/'),
    frameWithCode(`https://x.example/export/${id}`),
  ]
  const close = vi.fn()
  const openCamera = vi.fn(
    async () =>
      ({
        firstFrame: Promise.resolve(),
        onLost() {},
        close,
        sampleFrame: () => frames.shift() ?? null,
      }) as unknown as Camera,
  )
  const status = new Status({ visibility: 'background' })
  const handleCode = vi.fn()
  const reader = new CodeReaderBloc({ status } as never, handleCode, openCamera)
  expect(openCamera).not.toHaveBeenCalled()
  status.setVisibility('foreground')
  await vi.waitFor(() => expect(handleCode.mock.calls).toEqual([[id]]), 3000)
  reader.close()
  expect(close).toHaveBeenCalledOnce()
})

it('stops reading frames when the device takes the camera away', async () => {
  const status = new Status({ visibility: 'foreground' })
  const sampleFrame = vi.fn(() => null)
  let loseCamera = () => {}
  const onLost = (listener: () => void) => (loseCamera = listener)
  const camera = { close() {}, onLost, firstFrame: Promise.resolve(), sampleFrame }
  const reader = new CodeReaderBloc(
    { status } as never,
    () => {},
    async () => camera as never,
  )
  await vi.waitFor(() => expect(sampleFrame).toHaveBeenCalled())
  loseCamera()
  const frameCount = sampleFrame.mock.calls.length
  await new Promise((resolve) => setTimeout(resolve, 150))
  expect(sampleFrame).toHaveBeenCalledTimes(frameCount)
  expect(reader.state.problem).toBe('busy')
})

it('shows why the camera can’t be opened, and lets the user try again', async () => {
  const status = new Status({ visibility: 'foreground' })
  const openCamera = vi.fn(() => Promise.reject(new CameraError('denied')))
  const reader = new CodeReaderBloc({ status } as never, () => {}, openCamera)
  await vi.waitFor(() => expect(reader.state.problem).toBe('denied'))
  void reader.cameraStartRequested()
  expect(reader.state.problem).toBe(null)
  expect(openCamera).toHaveBeenCalledTimes(2)
})
