// Draws what several films have in common: bricks on a table, and a phone that finds them. Lengths are in
// pixels of the film, times in seconds.

export const canvas = document.querySelector('canvas')
export const ctx = canvas.getContext('2d')
ctx.imageSmoothingQuality = 'high'

const orange = '#ff5700'
const pixelsPerStud = 21.5

// ---------------------------------------------------------------- motion

export const easeOut = (x) => 1 - (1 - x) ** 3
export const easeInOut = (x) => (x < 0.5 ? 4 * x ** 3 : 1 - (2 - 2 * x) ** 3 / 2)
/** Goes slightly too far and comes back. */
export const spring = (x) => 1 + 2.4 * (x - 1) ** 3 + 1.4 * (x - 1) ** 2

/** Returns how far a motion has come at the time `now`, from 0 to 1. */
export const progress = (now, start, duration, ease = easeInOut) =>
  ease(Math.min(1, Math.max(0, (now - start) / duration)))

export const mix = (a, b, share) => a + (b - a) * share

/** Returns a number from 0 to 1 that looks random but is the same in each frame. */
export const random = (seed) => Math.abs(Math.sin(seed * 127.1 + 311.7) * 43758.5453) % 1

/** Draws with another origin, angle, size and opacity. */
export function withTransform({ x = 0, y = 0, angle = 0, scale = 1, alpha = 1 }, draw) {
  if (alpha <= 0 || scale <= 0) return
  ctx.save()
  ctx.translate(x, y)
  ctx.rotate(angle)
  ctx.scale(scale, scale)
  ctx.globalAlpha *= alpha
  draw()
  ctx.restore()
}

export function fillRounded(left, top, width, height, radius, colour) {
  ctx.beginPath()
  ctx.roundRect(left, top, width, height, radius)
  ctx.fillStyle = colour
  ctx.fill()
}

// ---------------------------------------------------------------- pictures

export async function loadImage(url) {
  const image = new Image()
  image.src = url
  await image.decode()
  return image
}

/** Loads the pieces that films.py has saved under this name. */
export async function loadPieces(name) {
  const places = await loadPlaces(name)
  return Promise.all(
    places.map(async (place, index) => ({
      ...place,
      image: await loadImage(`/rendered/${name}-${String(index + 1).padStart(2, '0')}.png`),
    })),
  )
}

/**
 * Loads the pictures in which a heap of bricks is spread out, and the places of those bricks that can be seen
 * in the first one.
 */
export async function loadFlight() {
  const visible = await loadPlaces('flight')
  const frames = await Promise.all(
    Array.from({ length: 48 }, async (_, index) => {
      const image = await loadImage(`/rendered/flight-${String(index).padStart(2, '0')}.webp`)
      return { image, x: 0, y: 0, width: image.width, depth: image.height, height: 2 * pixelsPerStud }
    }),
  )
  return { frames, visible }
}

/** Returns positions and sizes in pixels. */
async function loadPlaces(name) {
  const places = await (await fetch(`/rendered/${name}.json`)).json()
  return places.map((place) =>
    Object.fromEntries(Object.entries(place).map(([key, studs]) => [key, studs * pixelsPerStud])),
  )
}

// ---------------------------------------------------------------- table and bricks

/** Draws a picture that doesn't change, and returns it. */
export function takePicture(draw) {
  ctx.clearRect(0, 0, canvas.width, canvas.height)
  draw()
  const copy = new OffscreenCanvas(canvas.width, canvas.height)
  copy.getContext('2d').drawImage(canvas, 0, 0)
  return copy
}

export function drawTable(brightness = 0) {
  const gradient = ctx.createLinearGradient(0, 0, canvas.width * 0.6, canvas.height)
  gradient.addColorStop(0, '#eee9e4')
  gradient.addColorStop(1, '#ded7d0')
  ctx.fillStyle = gradient
  ctx.fillRect(0, 0, canvas.width, canvas.height)
  ctx.fillStyle = `rgb(255 255 255 / ${brightness})`
  ctx.fillRect(0, 0, canvas.width, canvas.height)
}

/** Draws a piece with its shadow. `lift`: its distance from the table. */
export function drawPiece(
  piece,
  { x = piece.x, y = piece.y, angle = 0, scale = 1, alpha = 1, lift = 0 } = {},
) {
  const { a, b } = ctx.getTransform()
  const zoom = Math.hypot(a, b) * scale
  withTransform({ x, y, angle, scale, alpha }, () => {
    for (const [distance, blur, strength] of [
      [0.06 * piece.height + 0.8, 3, 0.3],
      [0.22 * piece.height + 2 + lift * 0.5, 7 + 0.1 * piece.height + lift * 0.5, 0.26 / (1 + lift * 0.02)],
    ]) {
      // Browsers don't scale and rotate shadows together with the picture.
      ctx.shadowOffsetX = distance * zoom
      ctx.shadowOffsetY = distance * zoom
      ctx.shadowBlur = blur * zoom
      ctx.shadowColor = `rgb(60 45 35 / ${strength})`
      ctx.drawImage(piece.image, -piece.width / 2, -piece.depth / 2, piece.width, piece.depth)
    }
  })
}

// ---------------------------------------------------------------- phone

const phone = { width: 414, height: 818, border: 12, radius: 64 }
/** The camera's picture on the phone, relative to the phone's centre. */
export const photo = { left: -188, top: -310, width: 376, height: 501, radius: 11, centreY: -59.5 }

/** Draws a phone around the current origin. `drawScreen` draws on its black screen. */
export function drawPhone(drawScreen, screenColour = '#000') {
  const { width, height, border, radius } = phone
  ctx.save()
  for (const [offset, blur, strength] of [
    [18, 50, 0.3],
    [4, 12, 0.25],
  ]) {
    ctx.shadowOffsetY = offset
    ctx.shadowBlur = blur
    ctx.shadowColor = `rgb(60 45 35 / ${strength})`
    fillRounded(-width / 2, -height / 2, width, height, radius, '#1c1a18')
  }
  ctx.restore()
  fillRounded(1.5 - width / 2, 1.5 - height / 2, width - 3, height - 3, radius - 1.5, '#2c2927')
  fillRounded(
    border - 1.5 - width / 2,
    border - 1.5 - height / 2,
    width - 2 * border + 3,
    height - 2 * border + 3,
    radius - border + 1.5,
    '#525052',
  )
  ctx.save()
  ctx.beginPath()
  ctx.roundRect(
    border - width / 2,
    border - height / 2,
    width - 2 * border,
    height - 2 * border,
    radius - border,
  )
  ctx.clip()
  ctx.fillStyle = screenColour
  ctx.fillRect(-width / 2, -height / 2, width, height)
  drawScreen()
  ctx.restore()
  fillRounded(-48, 28 - height / 2, 96, 26, 13, '#191916')
}

/**
 * Draws the camera's picture. `scene`: the table, as large as the film; `pose`: position and angle of the
 * phone if it isn't in the middle and shows what lies below it.
 */
export function drawPhoto(scene, { x = canvas.width / 2, y = canvas.height / 2, angle = 0 } = {}) {
  ctx.save()
  ctx.beginPath()
  ctx.roundRect(photo.left, photo.top, photo.width, photo.height, photo.radius)
  ctx.fillStyle = '#e6e0da'
  ctx.fill()
  ctx.clip()
  ctx.rotate(-angle)
  ctx.drawImage(scene, -x, -y)
  ctx.restore()
}

/** Draws the round button of the camera. `found`: how much of its ring is white, from 0 to 1. */
export function drawShutter(found = 0, alpha = 1) {
  withTransform({ x: 120, y: 283, alpha }, () => {
    ctx.beginPath()
    ctx.arc(0, 0, 37.5, 0, 7)
    ctx.fillStyle = '#373737'
    ctx.fill()
    ctx.lineWidth = 4.5
    ctx.lineCap = 'round'
    for (const [share, colour] of [
      [1, '#363636'],
      [found, '#fff'],
    ]) {
      if (!share) continue
      ctx.beginPath()
      ctx.arc(0, 0, 49, -Math.PI / 2, -Math.PI / 2 + share * 2 * Math.PI)
      ctx.strokeStyle = colour
      ctx.stroke()
    }
  })
}

/** Draws the orange button with a tick that shows a successful scan. `shown`: from 0 to 1. */
export function drawTick(shown) {
  withTransform({ x: 120, y: 283 }, () => {
    withTransform({ scale: spring(shown), alpha: Math.min(1, shown * 3) }, () => {
      ctx.beginPath()
      ctx.arc(0, 0, 50, 0, 7)
      ctx.fillStyle = orange
      ctx.fill()
      ctx.lineWidth = 2.5
      ctx.strokeStyle = '#fff'
      ctx.stroke()
    })
    ctx.beginPath()
    ctx.lineWidth = 6
    ctx.lineCap = ctx.lineJoin = 'round'
    ctx.strokeStyle = '#fff'
    ctx.setLineDash([60 * Math.max(0, shown * 2 - 1), 100])
    ctx.moveTo(-15, 1)
    ctx.lineTo(-5, 11)
    ctx.lineTo(16, -11)
    if (shown > 0.5) ctx.stroke()
    ctx.setLineDash([])
  })
}

export function drawText(
  text,
  x,
  y,
  size,
  { colour = '#fff', align = 'left', font = 'Inter', weight = 400 } = {},
) {
  ctx.font = `${weight} ${size}px ${font}`
  ctx.textAlign = align
  ctx.fillStyle = colour
  ctx.fillText(text, x, y)
}

/**
 * Draws the screen of a phone that takes a photo at `start` and then finds one brick after the other.
 *
 * `scene`: the table, as large as the film; `pieces`: what is found on it, in this order; `total`: the number
 * of bricks that lie there; `duration`: until all are found; `controls`: opacity of the number and the button.
 */
export function drawScan({ now, start, duration, scene, pieces, total = pieces.length, controls = 1 }) {
  const darkness = progress(now, start, 0.25)
  const found = pieces.length * progress(now, start + 0.3, duration, (x) => x)
  if (darkness < 1) drawPhoto(scene)
  withTransform({ alpha: darkness }, () => {
    ctx.fillStyle = '#000'
    ctx.fillRect(photo.left - 2, photo.top - 2, photo.width + 4, photo.height + 4)
    pieces.forEach((piece, index) => {
      // Whole pixels keep the edges of the boxes sharp.
      const [width, height] = [Math.round(piece.width) + 4, Math.round(piece.depth) + 4]
      const [left, top] = [Math.round(piece.x - width / 2), Math.round(piece.y + photo.centreY - height / 2)]
      const shown = progress(now, start + 0.3 + (duration * index) / pieces.length, 0.15, easeOut)
      ctx.drawImage(
        scene,
        left + canvas.width / 2,
        top + canvas.height / 2,
        width,
        height,
        left,
        top,
        width,
        height,
      )
      ctx.fillStyle = shown ? `rgb(255 255 255 / ${0.5 * (1 - shown)})` : 'rgb(0 0 0 / 0.72)'
      ctx.fillRect(left, top, width, height)
    })
    withTransform({ alpha: controls }, () => drawText(String(Math.floor(found)), -167, 314, 88))
  })
  drawShutter(found / total, controls)
}

/**
 * Draws three cards with pictures of models below the photo. `start`: when the first appears; `chosen`: index
 * of the card that gets an orange edge at `chosenAt`.
 */
export function drawCards(pictures, now, start, chosen, chosenAt = 99) {
  pictures.forEach((picture, index) => {
    const shown = progress(now, start + index * 0.1, 0.4, spring)
    const highlight = index === chosen ? progress(now, chosenAt, 0.25, easeOut) : 0
    withTransform(
      {
        x: (index - 1) * 129,
        y: mix(340, 274, shown),
        scale: mix(0.6, 1, shown) + 0.03 * Math.sin(highlight * Math.PI),
        alpha: Math.min(1, 2 * progress(now, start + index * 0.1, 0.3)),
      },
      () => {
        if (highlight)
          fillRounded(
            -60 - 5 * highlight,
            -60 - 5 * highlight,
            120 + 10 * highlight,
            120 + 10 * highlight,
            18,
            orange,
          )
        fillRounded(-60, -60, 120, 120, 14, '#fff')
        drawOnWhite(picture, 0, 0, 112)
      },
    )
  })
}

/** Draws a picture with a white background, so that the background doesn't show. */
export function drawOnWhite(picture, x, y, size) {
  ctx.save()
  ctx.globalCompositeOperation = 'multiply'
  ctx.drawImage(picture, x - size / 2, y - size / 2, size, size)
  ctx.restore()
}

/** Draws the mark in the middle of the camera's picture. `met`: whether it is at the centre of the pile. */
export function drawScope(met, scale = 1) {
  withTransform({ y: photo.centreY, scale }, () => {
    ctx.lineCap = ctx.lineJoin = 'round'
    for (const [width, colour] of [
      [9, '#fff'],
      [5, met ? orange : '#292726'],
    ]) {
      ctx.lineWidth = width
      ctx.strokeStyle = colour
      for (let corner = 0; corner < 4; corner++) {
        ctx.rotate(Math.PI / 2)
        ctx.beginPath()
        ctx.moveTo(-26, -14)
        ctx.arcTo(-26, -26, -14, -26, 7)
        ctx.lineTo(-14, -26)
        ctx.stroke()
      }
    }
  })
}

/** Draws the dot at the centre of the pile. */
export function drawDot(x, y) {
  for (const [radius, colour] of [
    [11, '#fff'],
    [8, orange],
  ]) {
    ctx.beginPath()
    ctx.arc(x, y, radius, 0, 7)
    ctx.fillStyle = colour
    ctx.fill()
  }
}

// ---------------------------------------------------------------- pockets

/** Draws the black label with the number of a pocket. */
export function drawLabel(number, x, y, size, shown = 1) {
  withTransform({ x, y, scale: mix(1.6, 1, shown), alpha: Math.min(1, shown * 2) }, () => {
    ctx.fillStyle = '#000'
    ctx.fillRect(-size / 2, -size / 2, size, size)
    drawText(String(number), 0, size * 0.24, size * 0.68, { align: 'center', font: 'Geist Mono' })
  })
}

export const bag = { width: 196, height: 240 }

/**
 * Draws a bag around the current origin. `drawContent`: draws what is in it; `closed`: how far its zip is
 * closed, from 0 to 1; `edge`: opacity of the orange edge.
 */
export function drawBag({ number, labelled = 1, closed = 1, edge = 0, drawContent }) {
  const [left, top] = [-bag.width / 2, -bag.height / 2]
  fillRounded(left, top, bag.width, bag.height, 16, '#efebea')
  drawContent()
  ctx.save()
  ctx.beginPath()
  ctx.roundRect(left, top, bag.width, bag.height, 16)
  ctx.clip()
  ctx.fillStyle = 'rgb(240 236 236 / 0.28)'
  ctx.fillRect(left, top, bag.width, bag.height)
  ctx.fillStyle = 'rgb(255 255 255 / 0.22)'
  for (const [x, width] of [
    [10, 46],
    [70, 12],
  ]) {
    ctx.beginPath()
    ctx.moveTo(left + x + 60, top)
    ctx.lineTo(left + x + 60 + width, top)
    ctx.lineTo(left + x + width - 60, -top)
    ctx.lineTo(left + x - 60, -top)
    ctx.fill()
  }
  ctx.fillStyle = '#d9d3d1'
  ctx.fillRect(left, top + 18, bag.width, 3)
  ctx.fillRect(left, top + 25, bag.width, 3)
  ctx.fillStyle = '#99918f'
  ctx.fillRect(left, top + 18, bag.width * closed, 3)
  ctx.fillRect(left, top + 25, bag.width * closed, 3)
  ctx.restore()
  if (closed > 0 && closed < 1) fillRounded(left + bag.width * closed - 11, top + 13, 22, 20, 5, orange)
  if (labelled) drawLabel(number, left + 37, top + 67, 48, labelled)
  if (edge) {
    withTransform({ alpha: edge }, () => {
      ctx.beginPath()
      ctx.roundRect(left - 2, top - 2, bag.width + 4, bag.height + 4, 18)
      ctx.strokeStyle = orange
      ctx.lineWidth = 7
      ctx.stroke()
    })
  }
}
