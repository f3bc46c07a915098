import { loadCachedImage } from '../../../core/storage/image-cache'
import { MascotAnimator } from '../../../design-system'
import { loadFonts } from '../../../platform/fonts'
import { shareFile, type ShareOutcome } from '../../../platform/share'
import { hashtag } from './hashtag'
import { paintSharePicture, type ShareFormat, type SharePictureSpec } from './paint'

/** Photo of a finished build, and the idea that was built. */
export interface SharedBuild {
  readonly photo: Blob
  readonly title: string
  readonly ideaImageUrl: string
}

/** Picture of a finished build that the user can share, in a square and a tall format. */
export class SharePicture {
  constructor(private readonly spec: SharePictureSpec) {}

  /** Rejects if the photo can't be decoded. If only the idea's image fails to load, it is left out. */
  static async create({ photo, title, ideaImageUrl }: SharedBuild): Promise<SharePicture> {
    const [build, idea, mascot] = await Promise.all([
      createImageBitmap(photo),
      loadCachedImage(ideaImageUrl).catch(() => null),
      renderMascot(),
      loadFonts(title),
    ])
    const tiltDegrees = Math.random() < 0.5 ? -3 : 3
    const position = ([0, 1, 2] as const)[Math.floor(Math.random() * 3)]!
    return new SharePicture({ photo: build, idea, mascot, title, tiltDegrees, position })
  }

  paint(canvas: HTMLCanvasElement, format: ShareFormat, scale = 2): void {
    paintSharePicture(canvas, this.spec, format, scale)
  }

  /** Opens the native share dialog. */
  async share(format: ShareFormat): Promise<ShareOutcome> {
    return shareFile(await this.#toFile(format), hashtag)
  }

  async #toFile(format: ShareFormat): Promise<File> {
    const canvas = document.createElement('canvas')
    this.paint(canvas, format, 3)
    const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.92))
    if (!blob) throw new Error('The canvas could not be encoded as JPEG')
    return new File([blob], `stavlin-${format}.jpg`, { type: blob.type })
  }
}

/** Renders the mascot, which looks up at the photo. */
async function renderMascot(): Promise<HTMLImageElement> {
  const svg = new MascotAnimator('choosing').element
  svg.setAttribute('xmlns', 'http://www.w3.org/2000/svg')
  svg.setAttribute('width', '336')
  svg.setAttribute('height', '336')
  svg.style.setProperty('--mascot-colour', '#333130')
  const image = new Image()
  image.src = `data:image/svg+xml,${encodeURIComponent(svg.outerHTML)}`
  await image.decode()
  return image
}
