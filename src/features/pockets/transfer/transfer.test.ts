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
  const changed = vi.fn()
  services.events.on('PartsChanged', changed)
  const open = () =>
    new OfferedScansBloc(
      { ...services, scans: { state: { exportGroups: {} } }, userParts: { workshopModeChanged } } as never,
      id,
    )
  return { ...services, open, changed, workshopModeChanged }
}

it('shows what is offered, and the workshop turns to the pockets once they are accepted', async () => {
  const { open, mockOperation, changed, workshopModeChanged } = offerScans()
  const offered = open()
  await vi.waitFor(() =>
    expect(offered.state.data).toEqual({ scanCount: 2, partCount: 42, imageUrls: ['one.webp', ''] }),
  )
  for (const refuse of [failOffline, () => ({ accept_scans_import: { success: false } })]) {
    mockOperation(AcceptImport, refuse)
    await expect(offered.importAccepted()).rejects.toThrow(ApiError)
  }
  expect(changed).not.toHaveBeenCalled()

  mockOperation(AcceptImport, () => ({ accept_scans_import: { success: true } }))
  await offered.importAccepted()
  expect(changed).toHaveBeenCalledOnce()
  expect(workshopModeChanged).toHaveBeenCalledWith('multiscan')
})

it('tells a transfer that is over from one that can’t be loaded', async () => {
  const { open, mockOperation } = offerScans()
  mockOperation(PreviewImportScans, () => Promise.reject(new ApiError('Gone', 'refused', 'NOT_FOUND')))
  const gone = open()
  await vi.waitFor(() => expect(gone.state.data?.scanCount).toBe(0))
  mockOperation(PreviewImportScans, failOffline)
  const away = open()
  await vi.waitFor(() => expect(away.state).toEqual({ status: 'error', data: null }))
})

class Status extends StateHolder<{ visibility: 'foreground' | 'background' }> {
  see(visibility: 'foreground' | 'background'): void {
    this.emit({ visibility })
  }
}

/** What a camera sees that is held over a code. */
function pictureOf(text: string) {
  const cells = encodeQR(text, 'raw', { border: 4 })
  const scale = 6
  const size = cells.length * scale
  const data = new Uint8ClampedArray(size * size * 4)
  for (let at = 0; at < size * size; at++) {
    const isDark = cells[Math.floor(at / size / scale)]![Math.floor((at % size) / scale)]
    data.set(isDark ? [0, 0, 0, 255] : [255, 255, 255, 255], at * 4)
  }
  return { width: size, height: size, data } as ImageData
}

it('reads the end of a link through the camera, once, and rests with the app', async () => {
  const seen: (ImageData | null)[] = [
    null,
    pictureOf('https://stavlin.example/'),
    pictureOf(`https://x.example/export/${id}`),
  ]
  const close = vi.fn()
  const openCamera = vi.fn(
    async () =>
      ({
        firstPicture: Promise.resolve(),
        onLost() {},
        close,
        sampleFrame: () => seen.shift() ?? null,
      }) as unknown as Camera,
  )
  const status = new Status({ visibility: 'background' })
  const found = vi.fn()
  const reader = new CodeReaderBloc({ status } as never, found, openCamera)
  expect(openCamera).not.toHaveBeenCalled()
  status.see('foreground')
  await vi.waitFor(() => expect(found.mock.calls).toEqual([[id]]), 3000)
  reader.close()
  expect(close).toHaveBeenCalledOnce()
})

it('stops looking when the camera is taken away', async () => {
  const status = new Status({ visibility: 'foreground' })
  const sampleFrame = vi.fn(() => null)
  let lose = () => {}
  const onLost = (listener: () => void) => (lose = listener)
  const camera = { close() {}, onLost, firstPicture: Promise.resolve(), sampleFrame }
  const reader = new CodeReaderBloc(
    { status } as never,
    () => {},
    async () => camera as never,
  )
  await vi.waitFor(() => expect(sampleFrame).toHaveBeenCalled())
  lose()
  const looks = sampleFrame.mock.calls.length
  await new Promise((resolve) => setTimeout(resolve, 150))
  expect(sampleFrame).toHaveBeenCalledTimes(looks)
  expect(reader.state.problem).toBe('busy')
})

it('says why there is no camera, and tries again', async () => {
  const status = new Status({ visibility: 'foreground' })
  const openCamera = vi.fn(() => Promise.reject(new CameraError('denied')))
  const reader = new CodeReaderBloc({ status } as never, () => {}, openCamera)
  await vi.waitFor(() => expect(reader.state.problem).toBe('denied'))
  void reader.cameraStartRequested()
  expect(reader.state.problem).toBe(null)
  expect(openCamera).toHaveBeenCalledTimes(2)
})
