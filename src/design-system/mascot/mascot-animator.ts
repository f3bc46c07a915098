import { wait } from '../../core/wait'
import { prefersReducedMotion } from '../tokens/motion-token'
import { clips, type ClipName } from './clips'
import { drawMascot, partTransforms, poses, type Clip, type Part, type Pose } from './drawing'

const softEasing = 'cubic-bezier(.4, 0, .25, 1)'
/** A little too far and back: how every part comes to rest. */
const springEasing = 'cubic-bezier(.3, 1.5, .5, 1)'
const springMs = 260

/** Clips to play one after another; a number waits as many milliseconds. */
type ClipSequence = readonly (ClipName | number)[]

/** What the mascot does at a moment of the story. What it does `again`, it goes on doing until the next step. */
export interface MascotStep {
  readonly intro?: ClipSequence
  readonly loop?: ClipSequence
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
  #lastStepId = 0

  /** Begin `hidden` when the clip `appear` comes first. */
  constructor(pose: Pose = 'rest') {
    this.#pose = pose
    this.#parts = findParts(this.element)
    for (const { node, transformFor } of this.#parts) node.style.transform = transformFor(pose)
  }

  get isPlaying(): boolean {
    return this.#running[0]?.playState === 'running'
  }

  /** True when it came to its end, false when something newer cut it off. */
  playClip(clip: ClipName): Promise<boolean> {
    return this.play({ intro: [clip] })
  }

  async play({ intro = [], loop = [] }: MascotStep): Promise<boolean> {
    const stepId = ++this.#lastStepId
    for (let sequence = intro; ; sequence = loop) {
      for (const item of sequence) {
        await (typeof item === 'number' ? wait(item) : this.#run(clips[item]))
        if (stepId !== this.#lastStepId) return false
      }
      if (loop.length === 0) return true
    }
  }

  /** Ends the step; the mascot slips into its pose. */
  stop(): void {
    this.#lastStepId++
    void this.#run({ duration: springMs })
  }

  /** Every part starts where it is now, also in the middle of another clip. */
  #run({ duration, from, to = this.#pose, ...tracks }: Clip): Promise<unknown> {
    const isMoving = this.isPlaying
    const starts = this.#parts.map(({ node, transformFor }) =>
      from ? transformFor(from) : currentTransform(node, isMoving),
    )
    for (const animation of this.#running) animation.cancel()
    const clock = this.element.animate(null, duration)
    this.#running = [clock]
    this.#pose = to
    this.#parts.forEach(({ part, node, transformFor }, index) => {
      const start = starts[index] ?? ''
      const end = transformFor(to)
      node.style.transform = end
      const keys = tracks[part]
      if (prefersReducedMotion() || (!keys && start === end)) return
      let lastFrame: Keyframe = { transform: start, offset: 0, easing: softEasing }
      const frames = [lastFrame]
      for (const key of keys ?? []) {
        const [time = 0, ...offsets] = key.filter((value) => typeof value === 'number')
        lastFrame.easing = key.find((value) => typeof value === 'string') ?? softEasing
        lastFrame = {
          transform: offsets.length > 0 ? transformFor(to, offsets) : lastFrame.transform,
          offset: time / duration,
          easing: softEasing,
        }
        frames.push(lastFrame)
      }
      if (part !== 'lids' && part !== 'cheeks') lastFrame.easing = springEasing
      const settledOffset = Math.min(1, Number(lastFrame.offset) + springMs / duration)
      frames.push({ transform: end, offset: settledOffset, easing: softEasing }, { transform: end })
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
  readonly transformFor: (pose: Pose, offsets?: readonly number[]) => string
}

function findParts(drawing: SVGSVGElement): MovingPart[] {
  return (Object.keys(partTransforms) as Part[]).flatMap((part) => {
    const move = partTransforms[part] as (...numbers: number[]) => string
    const nodes = [...drawing.querySelectorAll<SVGElement>(`[data-part=${part}]`)]
    return nodes.map((node, side) => {
      const valueAt = (list: readonly number[], index: number) =>
        (move.length === 1 ? (list[side] ?? list[0]) : list[index]) ?? 0
      const transformFor = (pose: Pose, offsets: readonly number[] = []) =>
        move(...[0, 1, 2].map((index) => valueAt(poses[pose][part] ?? [], index) + valueAt(offsets, index)))
      return { part, node, transformFor }
    })
  })
}

function currentTransform(node: SVGElement, isMoving: boolean): string {
  return (isMoving && getComputedStyle(node).transform.match(/matrix.*/)?.[0]) || node.style.transform
}
