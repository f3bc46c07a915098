// The films. Each function loads its pictures and returns what draws the frame at a time in seconds.
import {
  bag,
  canvas,
  ctx,
  drawBag,
  drawCards,
  drawDot,
  drawLabel,
  drawOnWhite,
  drawPhone,
  drawPhoto,
  drawPiece,
  drawScan,
  drawScope,
  drawShutter,
  drawTable,
  drawText,
  drawTick,
  easeOut,
  fillRounded,
  loadFlight,
  loadImage,
  loadPieces,
  mix,
  photo,
  progress,
  random,
  spring,
  takePicture,
  withTransform,
} from './draw.js'

const middle = { x: canvas.width / 2, y: canvas.height / 2 }
/** Centre of the bricks on the table. The camera's picture on the phone lies exactly above them. */
const pileCentre = { x: middle.x, y: middle.y + photo.centreY }

const loadModel = (name) => loadImage(`/server/pictures/ideas/${name}.webp`)

/** Sorts pieces as one reads them. */
const fromTop = (pieces) =>
  pieces.toSorted((a, b) => Math.round(a.y / 70) - Math.round(b.y / 70) || a.x - b.x)

const drawPieces = (pieces, pose = () => ({})) =>
  withTransform(pileCentre, () => pieces.forEach((piece, index) => drawPiece(piece, pose(piece, index))))

/** Draws the phone while it comes in from below at `start` and leaves at `end`. */
function drawVisitingPhone(now, start, end, drawScreen) {
  const away = 1 - progress(now, start, 0.85, easeOut) + progress(now, end, 0.7, (x) => x ** 2)
  if (away >= 1) return
  withTransform({ x: middle.x, y: middle.y + away * (canvas.height + 40), angle: 0.16 * away }, () =>
    drawPhone(drawScreen),
  )
}

export async function welcome() {
  const pieces = fromTop(await loadPieces('bricks'))
  const ideas = await Promise.all(['rocket', 'duck', 'cactus'].map(loadModel))
  const steps = await Promise.all(
    Array.from({ length: 9 }, (_, index) => loadImage(`/server/pictures/steps/duck/0${index + 1}.webp`)),
  )
  const scene = takePicture(() => {
    drawTable()
    drawPieces(pieces)
  })
  const page = { width: 470, height: 620, y: 540 }

  function drawPage(now) {
    const y =
      mix(canvas.height + page.height / 2 + 10, page.y, progress(now, 5.05, 0.7, easeOut)) +
      (canvas.height + 40) * progress(now, 10.05, 0.45, (x) => x ** 2)
    withTransform({ x: middle.x, y }, () => {
      fillRounded(-page.width / 2, -page.height / 2, page.width, page.height, 22, '#fff')
      const step = Math.floor((now - 6.05) / 0.27)
      if (step < 0) return
      if (step < steps.length)
        drawText(String(step + 1), 30 - page.width / 2, 86 - page.height / 2, 76, { colour: '#333130' })
      const settled = easeOut(Math.min(1, ((now - 6.05) % 0.27) / 0.12))
      if (step < steps.length) drawOnWhite(steps[step], 0, 30, mix(360, 370, settled))
      else
        drawOnWhite(ideas[1], 0, 10, mix(390, 420, progress(now, 6.05 + 0.27 * steps.length, 0.5, easeOut)))
    })
  }

  function drawGathering(now) {
    drawPieces(pieces, (piece, index) => {
      const gone = progress(now, 5.2 + 0.25 * random(index), 0.85)
      return {
        x: mix(piece.x, 0, gone),
        y: mix(piece.y, page.y - pileCentre.y, gone),
        scale: 1 - gone,
        angle: 1.2 * gone * (random(index + 50) - 0.5),
        lift: 60 * Math.sin(gone * Math.PI),
      }
    })
  }

  function drawFallingPieces(now) {
    drawPieces(pieces, (piece, index) => {
      const fallen = progress(now, 10.7 + 0.65 * random(index + 7), 0.4, (x) => x ** 2)
      return {
        scale: mix(1.35, 1, fallen),
        alpha: Math.min(1, fallen * 4),
        lift: 90 * (1 - fallen),
        angle: 0.5 * (1 - fallen) * (random(index) - 0.5),
      }
    })
  }

  return (now) => {
    if (now < 5.05) ctx.drawImage(scene, 0, 0)
    else drawTable()
    if (now >= 5.05 && now < 10.6) drawPage(now)
    if (now >= 5.05 && now < 6.3) drawGathering(now)
    if (now >= 10.6) drawFallingPieces(now)
    drawVisitingPhone(now, 0.35, 4.55, () => {
      drawScan({ now, start: 1.2, duration: 1.35, scene, pieces, controls: 1 - progress(now, 3.1, 0.2) })
      if (now > 3.1) drawCards(ideas, now, 3.1, 1, 4)
    })
  }
}

export async function spread() {
  const pieces = fromTop(await loadPieces('bricks'))
  const { frames, visible } = await loadFlight()
  const drawFrame = (frame) => {
    drawTable()
    drawPieces([frame])
  }
  const heap = takePicture(() => drawFrame(frames[0]))
  const table = takePicture(() => {
    drawTable()
    drawPieces(pieces)
  })

  return (now) => {
    const frame = Math.round((now - 2.75) * 30)
    if (frame < frames.length + 2) drawFrame(frames[Math.min(frames.length - 1, Math.max(0, frame))])
    withTransform({ alpha: progress(now, 4.25, 0.15) }, () => ctx.drawImage(table, 0, 0))
    drawVisitingPhone(now, 0.3, 2.15, () =>
      drawScan({
        now,
        start: 1.1,
        duration: 0.6,
        scene: heap,
        pieces: fromTop(visible),
        total: pieces.length,
      }),
    )
    drawVisitingPhone(now, 4.35, 99, () => {
      drawScan({ now, start: 5.2, duration: 1.35, scene: table, pieces })
      drawTick(progress(now, 6.95, 0.45, (x) => x))
    })
  }
}

/** Where the large plates lie at first and later, relative to the centre of the pile: x, y and angle. */
const plateMoves = [
  { from: [-62, -98, -0.01], to: [-345, -150, -0.12], start: 1.75 },
  { from: [-78, 148, 0], to: [-300, 118, 0.3], start: 2.1 },
  { from: [92, -78, -0.13], to: [330, -130, 0.1], start: 1.0 },
  { from: [62, 108, 0.15], to: [318, 142, -0.1], start: 0.75 },
  { from: [12, 28, -0.26], to: [-262, 318, 0.38], start: 0.5 },
  { from: [-148, 24, 0.02], to: [278, 392, 0.3], start: 1.4 },
]

export async function aside() {
  const pieces = fromTop(await loadPieces('bricks'))
  const plates = await loadPieces('plates')
  const ideas = await Promise.all(['duck', 'rocket', 'van'].map(loadModel))
  const bricks = takePicture(() => {
    drawTable()
    drawPieces(pieces)
  })
  const drawPlates = (now) => {
    const moved = plateMoves.map(({ start }) => progress(now, start, 0.75))
    // A plate in somebody's hand is above all others.
    const order = [0, 1, 5, 2, 3, 4].toSorted((a, b) => (moved[a] % 1 > 0) - (moved[b] % 1 > 0))
    withTransform(pileCentre, () => {
      for (const index of order) {
        const { from, to } = plateMoves[index]
        const [x, y, angle] = from.map((value, axis) => mix(value, to[axis], moved[index]))
        const lift = Math.sin(moved[index] * Math.PI)
        drawPiece(plates[index], {
          x,
          y,
          angle,
          lift: 14 * (1 - moved[index]) + 50 * lift,
          scale: 1 + 0.05 * lift,
        })
      }
    })
  }
  const table = takePicture(() => {
    ctx.drawImage(bricks, 0, 0)
    drawPlates(99)
  })

  return (now) => {
    ctx.drawImage(now < 3 ? bricks : table, 0, 0)
    if (now < 3) drawPlates(now)
    drawVisitingPhone(now, 3, 99, () => {
      drawScan({
        now,
        start: 3.75,
        duration: 0.8,
        scene: table,
        pieces,
        controls: 1 - progress(now, 4.95, 0.15),
      })
      if (now > 4.95) drawCards(ideas, now, 4.95)
    })
  }
}

export async function centre() {
  const pieces = fromTop(await loadPieces('bricks'))
  const table = takePicture(() => {
    drawTable()
    drawPieces(pieces)
  })

  return (now) => {
    ctx.drawImage(table, 0, 0)
    const arrived = progress(now, 0.4, 0.75, easeOut)
    const centred = progress(now, 1.9, 1.15)
    const pose = {
      x: middle.x + mix(140, 0, centred) + 230 * (1 - arrived),
      y: middle.y + mix(95, 0, centred) + 900 * (1 - arrived),
      angle: mix(0.15, 0, centred) + 0.1 * (1 - arrived),
    }
    if (!arrived) return
    withTransform(pose, () =>
      drawPhone(() => {
        if (now >= 3.7) {
          drawScan({ now, start: 3.7, duration: 1.3, scene: table, pieces })
          drawTick(progress(now, 5.4, 0.45, (x) => x))
          return
        }
        // The phone shows what lies below it.
        drawPhoto(table, pose)
        drawShutter()
        const met = centred > 0.98
        const scopeSize = met ? 1 - 0.2 * Math.sin(progress(now, 3, 0.35) * Math.PI) : 1.15
        drawScope(met, scopeSize)
        const [x, y] = [pileCentre.x - pose.x, pileCentre.y - pose.y]
        drawDot(
          x * Math.cos(pose.angle) + y * Math.sin(pose.angle),
          y * Math.cos(pose.angle) - x * Math.sin(pose.angle),
        )
      }),
    )
  }
}

export async function multiscan() {
  const pieces = (await loadPieces('bricks')).toSorted((a, b) => Math.hypot(a.x, a.y) - Math.hypot(b.x, b.y))
  const outer = pieces.slice(12).toSorted((a, b) => a.x - b.x)
  const handfuls = [pieces.slice(0, 12), outer.slice(0, 11), outer.slice(11)]
  const [rocket, house] = await Promise.all(['rocket', 'house'].map(loadModel))
  const { frames } = await loadFlight()
  const wanted = handfuls[1].toSorted((a, b) => b.width * b.depth - a.width * a.depth)[0]
  /** Where handfuls are photographed and bagged. */
  const workplace = { x: middle.x, y: 400 }
  const smallPhone = { x: middle.x, y: 437, scale: 0.62 }
  const handfulScale = 0.72
  const white = () => {
    ctx.fillStyle = '#fff'
    ctx.fillRect(0, 0, canvas.width, canvas.height)
  }
  const snapshot = takePicture(() => {
    white()
    withTransform({ ...pileCentre, scale: handfulScale / smallPhone.scale }, () =>
      handfuls[0].forEach((piece) => drawPiece(piece)),
    )
  })
  // The same heap several times looks like a large one.
  const heap = takePicture(() => {
    for (const [x, y, angle] of [
      [-130, 20, 1.7],
      [130, 15, 3.5],
      [-50, -60, 5.2],
      [60, 60, 0.6],
      [0, 0, 0],
    ]) {
      withTransform({ x: middle.x + x, y: middle.y + y, angle }, () => drawPiece(frames[0]))
    }
  })
  // When each handful is taken from the heap, falls into its bag, is labelled, and makes room for the next.
  const times = [
    { taken: 4.2, bagged: 5.5, labelled: 5.8, parked: 6, haste: 1 },
    { taken: 5.95, bagged: 6.2, labelled: 6.35, parked: 6.45, haste: 0.7 },
    { taken: 6.35, bagged: 6.55, labelled: 6.65, parked: 6.75, haste: 0.6 },
  ]

  /** Draws the small rocket and the big house. */
  function drawBuilt(now, { houseAlpha, rocketAlpha, rocketMoved = 1 }) {
    withTransform({ alpha: houseAlpha }, () => drawOnWhite(house, 405, 395, 610))
    const rocketShown = progress(now, now < 3 ? 0.72 : 12, 0.35, spring)
    withTransform(
      {
        x: mix(middle.x, 118, rocketMoved),
        y: mix(400, 640, rocketMoved),
        scale: rocketShown,
        alpha: rocketAlpha,
      },
      () => drawOnWhite(rocket, 0, 0, 250),
    )
  }

  function drawFirstHandful(now) {
    const gathered = progress(now, 0.4, 0.4)
    withTransform(workplace, () =>
      handfuls[0].forEach((piece) =>
        drawPiece(piece, {
          x: piece.x * (1 - gathered),
          y: piece.y * (1 - gathered),
          scale: 1 - gathered,
          lift: 20 * gathered,
        }),
      ),
    )
  }

  function drawHeap(now) {
    const y =
      420 + 260 * progress(now, 4.05, 0.45) + 120 * progress(now, 5.9, 0.3) + 400 * progress(now, 6.35, 0.4)
    if (now < 3.5) {
      withTransform({ x: middle.x, y }, () =>
        [...pieces, ...pieces].forEach((piece, index) => {
          const landed = progress(now, 2.2 + 0.75 * random(index), 0.5, easeOut)
          const direction = 2 * Math.PI * random(index + 100)
          const distance = mix(760, 190 * Math.sqrt(random(index + 200)), landed)
          if (landed)
            drawPiece(piece, {
              x: distance * Math.cos(direction),
              y: 0.6 * distance * Math.sin(direction),
              angle: 6 * random(index + 300) - 2 * landed,
              lift: 80 * (1 - landed),
            })
        }),
      )
    }
    withTransform({ y: y - middle.y, alpha: progress(now, 3.15, 0.3) }, () => ctx.drawImage(heap, 0, 0))
  }

  const bagPiece = (index) => ({
    x: 100 * (random(index + 5) - 0.5),
    y: 20 + 58 * random(index + 60),
    angle: 5 * random(index + 90),
    scale: 0.72,
  })

  function drawHandful(now, number) {
    const { taken, bagged, labelled, parked, haste } = times[number]
    if (now < taken) return
    const rowY = mix(
      mix(mix(135, 350, progress(now, 6.75, 0.25)), 135, progress(now, 7.1, 0.45)),
      350,
      progress(now, 11.05, 0.4),
    )
    const moved = progress(now, parked, 0.25)
    const chosen = number === 1 ? progress(now, 9.3, 0.25) - progress(now, 11.05, 0.2) : 0
    const place = {
      x: mix(workplace.x, middle.x + (number - 1) * 221, moved),
      y: mix(workplace.y, rowY, moved) - 10 * chosen,
    }
    const risen = progress(now, taken, 0.4 * haste, easeOut)
    const fallen = progress(now, bagged, 0.25 * haste)
    const unpacked = progress(now, 11.4, 0.35, easeOut)
    const drawContent = () =>
      handfuls[number].forEach((piece, index) => {
        const goal = bagPiece(index + 20 * number)
        const centre = { x: number && Math.sign(number - 1.5) * 95, y: 0 }
        drawPiece(piece, {
          x: mix(mix(0, (piece.x - (number ? centre.x * 1.3 : 0)) * handfulScale, risen), goal.x, fallen),
          y: mix(mix(280, piece.y * handfulScale * (number ? 0.6 : 1), risen), goal.y, fallen),
          angle: goal.angle * fallen,
          scale: mix(handfulScale, goal.scale, fallen),
          alpha: Math.min(1, risen * 4),
          lift: 40 * Math.sin(risen * Math.PI),
        })
      })
    withTransform(place, () => {
      if (now < bagged + 0.1) drawContent()
      const closed = progress(now, labelled - 0.2 * haste, 0.2 * haste) - progress(now, 11.2, 0.2)
      withTransform({ alpha: progress(now, bagged - 0.1, 0.15) * (1 - unpacked) }, () =>
        drawBag({
          number: number + 1,
          labelled: progress(now, labelled, 0.2 * haste, easeOut),
          closed,
          edge: chosen,
          drawContent: unpacked ? () => {} : drawContent,
        }),
      )
    })
    if (unpacked) drawUnpacked(now, number, place, unpacked)
  }

  function drawUnpacked(now, number, place, unpacked) {
    const built = progress(now, 11.65, 0.5)
    handfuls[number].forEach((piece, index) => {
      const start = bagPiece(index + 20 * number)
      const direction = 2 * Math.PI * random(index + 31 * number)
      const distance = 150 + 200 * random(index + 400)
      const away = { x: middle.x + distance * Math.cos(direction), y: 420 + distance * Math.sin(direction) }
      drawPiece(piece, {
        x: mix(mix(place.x + start.x, away.x, unpacked), 405, built),
        y: mix(mix(place.y + start.y, away.y, unpacked), 420, built),
        angle: start.angle + 2 * unpacked,
        scale: start.scale * (1 - built),
        lift: 50 * unpacked,
      })
    })
  }

  function drawPhotographing(now) {
    const away = 1 - progress(now, 4.55, 0.4, easeOut) + progress(now, 5.25, 0.3, (x) => x ** 2)
    if (away >= 1) return
    withTransform({ ...smallPhone, x: smallPhone.x + 620 * away, angle: 0.2 * away }, () =>
      drawPhone(() => {
        drawPhoto(snapshot)
        const taken = progress(now, 5.02, 0.15)
        if (taken) {
          fillRounded(
            photo.left,
            photo.top,
            photo.width,
            photo.height,
            photo.radius,
            `rgb(255 255 255 / ${0.8 * (1 - taken)})`,
          )
          drawText('12', -167, 314, 88)
        }
        drawShutter(taken)
      }),
    )
  }

  /** Draws the phone that knows what is in which bag. */
  function drawList(now) {
    const shown = progress(now, 7.1, 0.5, easeOut) - progress(now, 11.05, 0.4)
    if (!shown) return
    withTransform({ x: middle.x, y: mix(1300, 694, shown) }, () =>
      drawPhone(() => {
        fillRounded(photo.left, photo.top, photo.width, 800, photo.radius, '#fff')
        const isFound = progress(now, 8.55, 0.25)
        handfuls.forEach((handful, row) => {
          const rowShown = progress(now, 7.6 + 0.2 * row, 0.25, easeOut)
          withTransform({ y: photo.top + 75 + 116 * row, alpha: rowShown * (1 - isFound) }, () => {
            drawLabel(row + 1, -136, 0, 64, rowShown)
            handful.slice(0, 4).forEach((piece, column) => drawSmall(piece, -68 + 49 * column, 0, 42))
            drawText(String(Math.round(handful.length * rowShown)), 172, 12, 34, {
              colour: '#8c8583',
              align: 'right',
              font: 'Geist Mono',
            })
          })
        })
        withTransform({ y: photo.top + 152, scale: progress(now, 8.7, 0.4, spring), alpha: isFound }, () => {
          fillRounded(-100, -100, 200, 200, 36, '#ff5700')
          drawSmall(wanted, 0, 0, 140)
        })
        if (now > 9.1) drawLabel(2, 0, photo.top + 320, 84, progress(now, 9.1, 0.25, easeOut))
      }),
    )
  }

  return (now) => {
    white()
    if (now < 0.8) drawFirstHandful(now)
    const faded = 1 - progress(now, 2.05, 0.25)
    if (now < 2.3)
      drawBuilt(now, {
        houseAlpha: 0.28 * progress(now, 1.3, 0.35) * faded,
        rocketAlpha: faded,
        rocketMoved: progress(now, 1.15, 0.35),
      })
    if (now > 2.2 && now < 7) drawHeap(now)
    if (now > 11.8) drawBuilt(now, { houseAlpha: progress(now, 11.9, 0.3), rocketAlpha: 1 })
    if (now < 12.2) times.forEach((_, number) => drawHandful(now, number))
    drawPhotographing(now)
    drawList(now)
  }
}

/** Draws a piece without its shadow, so that its longer side has this length. */
function drawSmall(piece, x, y, size) {
  const scale = size / Math.max(piece.width, piece.depth)
  ctx.drawImage(
    piece.image,
    x - (piece.width * scale) / 2,
    y - (piece.depth * scale) / 2,
    piece.width * scale,
    piece.depth * scale,
  )
}
