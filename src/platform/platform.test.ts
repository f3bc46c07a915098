import { expect, it, vi } from 'vitest'
import { deviceCountryCode } from './device'
import { onAccelerometerReading } from './motion-sensor'
import { type PhotoOptions, planPhoto } from './photo-crop-plan'
import { setStatusBar } from './screen'
import { fetchWithUploadProgress } from './upload'

const scan: PhotoOptions = { ratio: 3 / 4, minWidth: 1440, maxWidth: 3024 }

it.each<[string, number, number, PhotoOptions, object]>([
  ['a camera photo is not cropped', 3024, 4032, scan, { left: 0, top: 0, width: 3024, height: 4032 }],
  [
    'a rounded size still has the right ratio',
    3003,
    4000,
    scan,
    { left: 0, top: 0, cropWidth: 3003, cropHeight: 4000 },
  ],
  [
    'too wide: sides are cut off',
    4000,
    3000,
    scan,
    { left: 875, top: 0, cropWidth: 2250, width: 2250, height: 3000 },
  ],
  [
    'too high: top and bottom are cut off',
    3000,
    8000,
    scan,
    { left: 0, top: 2000, width: 3000, height: 4000 },
  ],
  ['too small: enlarged', 900, 1200, scan, { cropWidth: 900, width: 1440, height: 1920 }],
  ['too large: made smaller', 6000, 8000, scan, { cropWidth: 6000, width: 3024, height: 4032 }],
  [
    'a square',
    3000,
    4000,
    { ratio: 1, maxWidth: 2024 },
    { top: 500, cropHeight: 3000, width: 2024, height: 2024 },
  ],
  [
    'no ratio: nothing is cut off',
    4000,
    1000,
    { maxWidth: 2000 },
    { left: 0, top: 0, width: 2000, height: 500 },
  ],
])('plans a photo: %s', (_name, width, height, options, plan) => {
  expect(planPhoto(width, height, options)).toMatchObject(plan)
})

it.each([
  ['de-AT', 'AT'],
  ['zh-Hant-TW', 'TW'],
  ['fr', 'FR'],
  ['es-419', 'US'],
  ['', 'US'],
])('reads the country of %j as %s', (locale, country) => {
  expect(deviceCountryCode(locale)).toBe(country)
})

it.each([
  ['an iPhone', { standalone: false }, { x: -1, y: -9, z: -3 }],
  ['another phone', {}, { x: 1, y: 9, z: 3 }],
])('reads the same acceleration on %s', (_name, navigator, accelerationIncludingGravity) => {
  const sensor = new EventTarget()
  vi.stubGlobal('navigator', navigator)
  vi.stubGlobal('addEventListener', sensor.addEventListener.bind(sensor))
  const listener = vi.fn()
  onAccelerometerReading(listener)
  sensor.dispatchEvent(Object.assign(new Event('devicemotion'), { accelerationIncludingGravity }))
  expect(listener).toHaveBeenCalledWith({ x: 1, y: 9, z: 3 })
  vi.unstubAllGlobals()
})

it('aborts an upload that has stalled', async () => {
  vi.useFakeTimers()
  const abort = vi.fn()
  class FakeUpload extends EventTarget {
    readonly upload = new EventTarget()
    readonly abort = abort
    open() {}
    setRequestHeader() {}
    send() {
      const reportProgress = () =>
        this.upload.dispatchEvent(Object.assign(new Event('progress'), { loaded: 1, total: 9 }))
      for (const time of [15_000, 30_000]) setTimeout(reportProgress, time)
    }
  }
  vi.stubGlobal('XMLHttpRequest', FakeUpload)
  const failed = vi.fn()
  fetchWithUploadProgress(() => {})('/photos').catch(failed)
  await vi.advanceTimersByTimeAsync(89_000)
  expect(failed).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(2000)
  expect(failed).toHaveBeenCalledWith(expect.any(TypeError))
  expect(abort).toHaveBeenCalledOnce()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

it('reports the progress of a slow upload, and returns the response', async () => {
  vi.useFakeTimers()
  class Request extends EventTarget {
    readonly upload = new EventTarget()
    readonly status = 200
    readonly response = new TextEncoder().encode('saved').buffer
    open() {}
    setRequestHeader() {}
    getResponseHeader = () => 'text/plain'
    send() {
      const reportProgress = (loaded: number) =>
        this.upload.dispatchEvent(Object.assign(new Event('progress'), { loaded, total: 50 }))
      for (const [time, loaded] of [
        [100, 10],
        [2000, 21],
        [3000, 50],
      ] as const)
        setTimeout(() => reportProgress(loaded), time)
      setTimeout(() => this.dispatchEvent(new Event('load')), 4000)
    }
  }
  vi.stubGlobal('XMLHttpRequest', Request)
  const reported: (number | null)[] = []
  const response = fetchWithUploadProgress((percent) => reported.push(percent))('/photos', {
    method: 'POST',
    body: 'photo',
  })
  await vi.advanceTimersByTimeAsync(4000)
  expect(reported).toEqual([null, 42, null])
  expect(await (await response).text()).toBe('saved')
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

it('restores the colour of the status bar after pages have overlapped', () => {
  const bar = { content: 'usual' }
  vi.stubGlobal('document', { querySelector: () => bar })
  const leaveBuild = setStatusBar('build')
  const leavePhoto = setStatusBar('photo')
  // The photo page now covers the build page, which is therefore hidden.
  leaveBuild()
  // After Back, the build page is shown again while the photo page is still sliding away.
  const leaveBuildAgain = setStatusBar('build')
  leavePhoto()
  expect(bar.content).toBe('build')
  leaveBuildAgain()
  expect(bar.content).toBe('usual')
  vi.unstubAllGlobals()
})
