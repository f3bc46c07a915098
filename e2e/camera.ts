import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { launchOptions } from './browser'
import { runFolder } from './run-folder'

/** A photo of a pile: '01' to '04' show 20, 45, 80 and 120 bricks, 'demo' is the app's demo scan. */
export type Sample = '01' | '02' | '03' | '04' | 'demo'

export function photoPath(sample: Sample): string {
  return join(import.meta.dirname, `../server/bricks/samples/${sample}.jpg`)
}

/** Creates a photo without any bricks. */
export function createEmptyTablePhoto(): Promise<Buffer> {
  return sharp({ create: { width: 900, height: 1200, channels: 3, background: '#d8c4a0' } })
    .png()
    .toBuffer()
}

/**
 * Lets the camera see a pile: `test.use(cameraOver('03'))`. The browser accepts concatenated JPEGs as a
 * video, and plays it as the picture of its camera.
 */
export function cameraOver(sample: Sample) {
  const videoPath = join(runFolder, `pile-${sample}-${process.pid}.mjpeg`)
  writeCameraVideo(readFileSync(photoPath(sample)), videoPath)
  return fakeCamera(videoPath)
}

/** Sets what the camera sees the next time it is opened. `photo`: a JPEG. */
export function writeCameraVideo(photo: Buffer, videoPath: string): void {
  writeFileSync(videoPath, Buffer.concat([photo, photo]))
}

export function fakeCamera(videoPath: string) {
  return {
    launchOptions: launchOptions(
      '--use-fake-ui-for-media-stream',
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-video-capture=${videoPath}`,
    ),
  }
}
