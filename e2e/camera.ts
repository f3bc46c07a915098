import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { launchOptions } from './browser'
import { runFolder } from './run-folder'

/** A sample photo with 20, 45, 80 or 120 bricks. */
export type Pile = '01' | '02' | '03' | '04'

export function photoPath(pile: Pile): string {
  return join(import.meta.dirname, `../server/bricks/samples/${pile}.jpg`)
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
export function cameraOver(pile: Pile) {
  const videoPath = join(runFolder, `pile-${pile}-${process.pid}.mjpeg`)
  writeCameraVideo(readFileSync(photoPath(pile)), videoPath)
  return fakeCamera(videoPath)
}

/** Sets what the camera sees from the next time that it is opened. `photo`: a JPEG. */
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
