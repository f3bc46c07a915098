import { getText } from '../../../l10n'

type Picture = CanvasImageSource & { readonly width: number; readonly height: number }

export type ShareFormat = 'square' | 'tall'

export interface SharePictureSpec {
  /** Square: what the user has built. */
  readonly photo: Picture
  /** What it was built from: the idea's cover, on white. null when it can't be had. */
  readonly idea: Picture | null
  readonly mascot: Picture
  readonly title: string
  /** In degrees. Drawn by lot once a post, so that no two pictures in a feed look the same. */
  readonly tiltDegrees: -3 | 3
  /** Left, middle, right. */
  readonly position: 0 | 1 | 2
}

/** In units; a file has three pixels to one of them, a preview two. */
const size: Record<ShareFormat, readonly [number, number]> = { square: [400, 400], tall: [400, 712] }

/** The picture that people send: their build, and the mascot that says what it is. */
export function paintSharePicture(
  canvas: HTMLCanvasElement,
  spec: SharePictureSpec,
  format: ShareFormat,
  scale: number,
): void {
  const [width, height] = size[format]
  canvas.width = width * scale
  canvas.height = height * scale
  const pen = canvas.getContext('2d')!
  pen.scale(scale, scale)
  pen.imageSmoothingQuality = 'high'
  if (format === 'tall') paintPrint(pen, spec.photo)
  else pen.drawImage(spec.photo, 0, 0, width, width)
  paintCaption(pen, spec, format)
}

/** In a story the photo is a print on a ground of its own colours. Phones cover the first and last 100 units. */
function paintPrint(pen: CanvasRenderingContext2D, photo: Picture): void {
  pen.drawImage(melt(photo), 0, 0, 400, 712)
  pen.save()
  shade(pen, 40, 14)
  pen.beginPath()
  pen.roundRect(20, 150, 360, 360, 28)
  pen.fillStyle = '#ccc4bc'
  pen.fill()
  pen.shadowColor = 'transparent'
  pen.clip()
  pen.drawImage(photo, 20, 150, 360, 360)
  pen.restore()
}

/** So small that only its colours are left, then enlarged step by step. Not every browser can blur a canvas. */
function melt(photo: Picture): Picture {
  let picture: Picture = photo
  for (const width of [64, 16, 5, 20, 80, 320]) {
    const next = document.createElement('canvas')
    next.width = width
    next.height = Math.round(width * 1.78)
    const pen = next.getContext('2d')!
    pen.imageSmoothingQuality = 'high'
    pen.drawImage(picture, 0, 0, next.width, next.height)
    picture = next
  }
  return picture
}

function shade(pen: CanvasRenderingContext2D, blur: number, down: number): void {
  const scale = Math.hypot(pen.getTransform().a, pen.getTransform().b)
  pen.shadowColor = 'rgb(51 49 48 / 0.24)'
  pen.shadowBlur = blur * scale
  pen.shadowOffsetY = down * scale
}

/**
 * A speech bubble with the mascot at its right end, a little askew, near the photo's lower edge. It is 60 high, and grows
 * upwards when the name needs a second line.
 */
function paintCaption(pen: CanvasRenderingContext2D, spec: SharePictureSpec, format: ShareFormat): void {
  const { idea, mascot, tiltDegrees, position } = spec
  const gap = idea ? 62 : 20
  const madeWith = getText()('Built with Stavlin')
  pen.save()
  setSmall(pen)
  const minWidth = pen.measureText(madeWith).width
  const title = layOut(pen, spec.title)
  const more = title.lines.length > 1 ? 22 : 0
  const bubble = gap + Math.max(title.width, minWidth) + 20
  const totalWidth = bubble + 66
  const zoom = format === 'square' ? 1 : Math.min(1.24, 368 / totalWidth)
  pen.translate(
    16 + ((368 - totalWidth * zoom) * position) / 2 + (totalWidth * zoom) / 2,
    format === 'square' ? 359 : 520,
  )
  pen.rotate((tiltDegrees * Math.PI) / 180)
  pen.scale(zoom, zoom)
  pen.translate(-totalWidth / 2, -30 - more)

  shade(pen, 18, 4)
  pen.fillStyle = '#fff'
  pen.beginPath()
  pen.roundRect(0, 0, bubble, 60 + more, 16)
  pen.moveTo(bubble - 1, 24 + more)
  pen.quadraticCurveTo(bubble + 5, 31 + more, bubble + 12, 32 + more)
  pen.quadraticCurveTo(bubble + 5, 38 + more, bubble - 1, 44 + more)
  pen.fill()
  pen.shadowColor = 'transparent'

  if (idea) {
    const part = 48 / Math.max(idea.width, idea.height)
    const [width, height] = [idea.width * part, idea.height * part]
    pen.drawImage(idea, 8 + (48 - width) / 2, 6 + (48 + more - height) / 2, width, height)
  }
  pen.fillStyle = '#000'
  setLarge(pen, title.letters)
  title.lines.forEach((line, index) => pen.fillText(line, gap, 27 + 22 * index))
  setSmall(pen)
  pen.fillStyle = '#706f6e'
  pen.fillText(madeWith, gap, 46 + more)
  pen.drawImage(mascot, bubble + 7, 4 + more, 62, 62)
  pen.restore()
}

function setSmall(pen: CanvasRenderingContext2D): void {
  pen.font = '400 13px "Inter Variable", sans-serif'
  pen.letterSpacing = '-0.1px'
}

function setLarge(pen: CanvasRenderingContext2D, letters: number): void {
  pen.font = `500 ${letters}px "Inter Variable", sans-serif`
  pen.letterSpacing = `${-0.02 * letters}px`
}

/** A long name takes two lines, as even as its words allow. None is cut, for the joke stands at its end. */
function layOut(pen: CanvasRenderingContext2D, title: string) {
  const fontSize = 19
  setLarge(pen, fontSize)
  const widthOf = (lines: readonly string[]) => Math.max(...lines.map((line) => pen.measureText(line).width))
  const words = title.split(' ')
  let lines = [title]
  if (widthOf(lines) > 150)
    for (let at = 1; at < words.length; at++) {
      const broken = [words.slice(0, at).join(' '), words.slice(at).join(' ')]
      if (widthOf(broken) < widthOf(lines)) lines = broken
    }
  const width = widthOf(lines)
  const maxWidth = 220
  return { lines, width: Math.min(width, maxWidth), letters: fontSize * Math.min(1, maxWidth / width) }
}
