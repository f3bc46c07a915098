import { wait } from '../../core/wait'
import { prefersReducedMotion } from '../tokens/motion-token'
import { clips, type ClipName } from './clips'
import { drawMascot, moves, poses, type Clip, type Part, type Pose } from './drawing'

const soft = 'cubic-bezier(.4, 0, .25, 1)'
/** A little too far and back: how every part comes to rest. */
const spring = 'cubic-bezier(.3, 1.5, .5, 1)'
const springMs = 260

/** Clips to play one after another; a number waits as many milliseconds. */
type Moves = readonly (ClipName | number)[]

/** What the mascot does at a moment of the story. What it does `again`, it goes on doing until the next step. */
export interface MascotStep {
  readonly intro?: Moves
  readonly loop?: Moves
}

/**
 * One mascot and what it does. The newest step wins: it starts from wherever the mascot is, and the step before ends
 * there. With reduced motion only the pose changes, in the same time.
 */
export class MascotAnimator {
  readonly element = drawMascot()
  readonly #parts: readonly MovingPart[]
  #pose: Pose
  #running: Animation[] = []
  #step = 0

  /** Begin `hidden` when the clip `appear` comes first. */
  constructor(pose: Pose = 'rest') {
    this.#pose = pose
    this.#parts = findParts(this.element)
    for (const { node, put } of this.#parts) node.style.transform = put(pose)
  }

  get isPlaying(): boolean {
    return this.#running[0]?.playState === 'running'
  }

  /** True when it came to its end, false when something newer cut it off. */
  playClip(clip: ClipName): Promise<boolean> {
    return this.play({ intro: [clip] })
  }

  async play({ intro = [], loop = [] }: MascotStep): Promise<boolean> {
    const step = ++this.#step
    for (let moves = intro; ; moves = loop) {
      for (const move of moves) {
        await (typeof move === 'number' ? wait(move) : this.#run(clips[move]))
        if (step !== this.#step) return false
      }
      if (loop.length === 0) return true
    }
  }

  /** Ends the step; the mascot slips into its pose. */
  stop(): void {
    this.#step++
    void this.#run({ duration: springMs })
  }

  /** Every part starts where it is now, also in the middle of another clip. */
  #run({ duration, from, to = this.#pose, ...tracks }: Clip): Promise<unknown> {
    const moving = this.isPlaying
    const starts = this.#parts.map(({ node, put }) => (from ? put(from) : whereIs(node, moving)))
    for (const animation of this.#running) animation.cancel()
    const clock = this.element.animate(null, duration)
    this.#running = [clock]
    this.#pose = to
    this.#parts.forEach(({ part, node, put }, index) => {
      const start = starts[index] ?? ''
      const end = put(to)
      node.style.transform = end
      const keys = tracks[part]
      if (prefersReducedMotion() || (!keys && start === end)) return
      let last: Keyframe = { transform: start, offset: 0, easing: soft }
      const frames = [last]
      for (const key of keys ?? []) {
        const [time = 0, ...away] = key.filter((value) => typeof value === 'number')
        last.easing = key.find((value) => typeof value === 'string') ?? soft
        last = {
          transform: away.length > 0 ? put(to, away) : last.transform,
          offset: time / duration,
          easing: soft,
        }
        frames.push(last)
      }
      if (part !== 'lids' && part !== 'cheeks') last.easing = spring
      const rest = Math.min(1, Number(last.offset) + springMs / duration)
      frames.push({ transform: end, offset: rest, easing: soft }, { transform: end })
      this.#running.push(node.animate(frames, duration))
    })
    // A clip that is cut off rejects; the step that waits for it sees that it is no longer the newest.
    return clock.finished.catch(() => undefined)
  }
}

interface MovingPart {
  readonly part: Part
  readonly node: SVGElement
  /** The transform that puts the part `away` from a pose. */
  readonly put: (pose: Pose, away?: readonly number[]) => string
}

function findParts(drawing: SVGSVGElement): MovingPart[] {
  return (Object.keys(moves) as Part[]).flatMap((part) => {
    const move = moves[part] as (...numbers: number[]) => string
    const nodes = [...drawing.querySelectorAll<SVGElement>(`[data-part=${part}]`)]
    return nodes.map((node, side) => {
      const number = (list: readonly number[], index: number) =>
        (move.length === 1 ? (list[side] ?? list[0]) : list[index]) ?? 0
      const put = (pose: Pose, away: readonly number[] = []) =>
        move(...[0, 1, 2].map((index) => number(poses[pose][part] ?? [], index) + number(away, index)))
      return { part, node, put }
    })
  })
}

function whereIs(node: SVGElement, moving: boolean): string {
  return (moving && getComputedStyle(node).transform.match(/matrix.*/)?.[0]) || node.style.transform
}
