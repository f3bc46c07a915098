import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { launchOptions } from './browser'
import { runFolder } from './run-folder'

/** A pile of bricks: 20, 45, 80 or 120 of them. */
export type Pile = '01' | '02' | '03' | '04'

export function photoPath(pile: Pile): string {
  return join(import.meta.dirname, `../server/bricks/samples/${pile}.jpg`)
}

/** No brick anywhere. */
export function createEmptyTablePhoto(): Promise<Buffer> {
  return sharp({ create: { width: 900, height: 1200, channels: 3, background: '#d8c4a0' } })
    .png()
    .toBuffer()
}

/**
 * Holds the camera over a pile: `test.use(cameraOver('03'))`. The browser takes JPEGs in a row for a film, and plays it
 * as what its camera sees.
 */
export function cameraOver(pile: Pile) {
  const videoPath = join(runFolder, `pile-${pile}-${process.pid}.mjpeg`)
  writeCameraVideo(readFileSync(photoPath(pile)), videoPath)
  return fakeCamera(videoPath)
}

/** What the camera sees from its next opening on: a JPEG. */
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
