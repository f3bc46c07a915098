import { getText } from '../../../l10n'

type Drawable = CanvasImageSource & { readonly width: number; readonly height: number }

export type ShareFormat = 'square' | 'tall'

export interface SharePictureSpec {
  /** Square photo of the finished build. */
  readonly photo: Drawable
  /** Image of the idea that was built, on a white background; null if it could not be loaded. */
  readonly idea: Drawable | null
  readonly mascot: Drawable
  readonly title: string
  /** Chosen at random for each post, so that the pictures in a feed don't all look the same. */
  readonly tiltDegrees: -3 | 3
  /** Horizontal position of the caption: left, middle or right. */
  readonly position: 0 | 1 | 2
}

/** Width and height before scaling. Files are scaled by 3, previews by 2. */
const canvasSize: Record<ShareFormat, readonly [number, number]> = { square: [400, 400], tall: [400, 712] }

/** Paints the picture that users share: the photo of their build, with a caption. */
export function paintSharePicture(
  canvas: HTMLCanvasElement,
  spec: SharePictureSpec,
  format: ShareFormat,
  scale: number,
): void {
  const [width, height] = canvasSize[format]
  canvas.width = width * scale
  canvas.height = height * scale
  const context = canvas.getContext('2d')!
  context.scale(scale, scale)
  context.imageSmoothingQuality = 'high'
  if (format === 'tall') paintFramedPhoto(context, spec.photo)
  else context.drawImage(spec.photo, 0, 0, width, width)
  paintCaption(context, spec, format)
}

/**
 * Paints the photo with rounded corners on a blurred background. The top and bottom 100px show only the
 * background, because other apps cover them in a story.
 */
function paintFramedPhoto(context: CanvasRenderingContext2D, photo: Drawable): void {
  context.drawImage(blurPhoto(photo), 0, 0, 400, 712)
  context.save()
  setShadow(context, 40, 14)
  context.beginPath()
  context.roundRect(20, 150, 360, 360, 28)
  context.fillStyle = '#ccc4bc'
  context.fill()
  context.shadowColor = 'transparent'
  context.clip()
  context.drawImage(photo, 20, 150, 360, 360)
  context.restore()
}

/** Blurs the photo by scaling it down and up again, because not every browser can blur on a canvas. */
function blurPhoto(photo: Drawable): Drawable {
  let picture: Drawable = photo
  for (const width of [64, 16, 5, 20, 80, 320]) {
    const next = document.createElement('canvas')
    next.width = width
    next.height = Math.round(width * 1.78)
    const context = next.getContext('2d')!
    context.imageSmoothingQuality = 'high'
    context.drawImage(picture, 0, 0, next.width, next.height)
    picture = next
  }
  return picture
}

function setShadow(context: CanvasRenderingContext2D, blur: number, offsetY: number): void {
  const scale = Math.hypot(context.getTransform().a, context.getTransform().b)
  context.shadowColor = 'rgb(51 49 48 / 0.24)'
  context.shadowBlur = blur * scale
  context.shadowOffsetY = offsetY * scale
}

/**
 * Paints the title in a tilted speech bubble, next to the mascot, near the photo's lower edge. The bubble is
 * 60px high and grows upwards if the title needs a second line.
 */
function paintCaption(context: CanvasRenderingContext2D, spec: SharePictureSpec, format: ShareFormat): void {
  const { idea, mascot, tiltDegrees, position } = spec
  const textX = idea ? 62 : 20
  const subtitle = getText()('Built with Stavlin')
  context.save()
  setSubtitleFont(context)
  const minWidth = context.measureText(subtitle).width
  const title = layOutTitle(context, spec.title)
  const extraHeight = title.lines.length > 1 ? 22 : 0
  const bubbleWidth = textX + Math.max(title.width, minWidth) + 20
  const totalWidth = bubbleWidth + 66
  const captionScale = format === 'square' ? 1 : Math.min(1.24, 368 / totalWidth)
  context.translate(
    16 + ((368 - totalWidth * captionScale) * position) / 2 + (totalWidth * captionScale) / 2,
    format === 'square' ? 359 : 520,
  )
  context.rotate((tiltDegrees * Math.PI) / 180)
  context.scale(captionScale, captionScale)
  context.translate(-totalWidth / 2, -30 - extraHeight)

  setShadow(context, 18, 4)
  context.fillStyle = '#fff'
  context.beginPath()
  context.roundRect(0, 0, bubbleWidth, 60 + extraHeight, 16)
  context.moveTo(bubbleWidth - 1, 24 + extraHeight)
  context.quadraticCurveTo(bubbleWidth + 5, 31 + extraHeight, bubbleWidth + 12, 32 + extraHeight)
  context.quadraticCurveTo(bubbleWidth + 5, 38 + extraHeight, bubbleWidth - 1, 44 + extraHeight)
  context.fill()
  context.shadowColor = 'transparent'

  if (idea) {
    const ideaScale = 48 / Math.max(idea.width, idea.height)
    const [width, height] = [idea.width * ideaScale, idea.height * ideaScale]
    context.drawImage(idea, 8 + (48 - width) / 2, 6 + (48 + extraHeight - height) / 2, width, height)
  }
  context.fillStyle = '#000'
  setTitleFont(context, title.fontSize)
  title.lines.forEach((line, index) => context.fillText(line, textX, 27 + 22 * index))
  setSubtitleFont(context)
  context.fillStyle = '#706f6e'
  context.fillText(subtitle, textX, 46 + extraHeight)
  context.drawImage(mascot, bubbleWidth + 7, 4 + extraHeight, 62, 62)
  context.restore()
}

function setSubtitleFont(context: CanvasRenderingContext2D): void {
  context.font = '400 13px "Inter Variable", sans-serif'
  context.letterSpacing = '-0.1px'
}

function setTitleFont(context: CanvasRenderingContext2D, fontSize: number): void {
  context.font = `500 ${fontSize}px "Inter Variable", sans-serif`
  context.letterSpacing = `${-0.02 * fontSize}px`
}

/**
 * Splits a long title into two lines of similar width. If they are still too wide, the font gets smaller:
 * titles are never cut, because the joke is often at the end.
 */
function layOutTitle(context: CanvasRenderingContext2D, title: string) {
  const maxFontSize = 19
  setTitleFont(context, maxFontSize)
  const widthOf = (lines: readonly string[]) =>
    Math.max(...lines.map((line) => context.measureText(line).width))
  const words = title.split(' ')
  let lines = [title]
  if (widthOf(lines) > 150)
    for (let breakIndex = 1; breakIndex < words.length; breakIndex++) {
      const twoLines = [words.slice(0, breakIndex).join(' '), words.slice(breakIndex).join(' ')]
      if (widthOf(twoLines) < widthOf(lines)) lines = twoLines
    }
  const width = widthOf(lines)
  const maxWidth = 220
  return { lines, width: Math.min(width, maxWidth), fontSize: maxFontSize * Math.min(1, maxWidth / width) }
}
