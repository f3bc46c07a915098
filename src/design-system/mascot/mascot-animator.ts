import { wait } from '../../core/wait'
import { prefersReducedMotion } from '../tokens/motion-token'
import { clips, type ClipName } from './clips'
import { drawMascot, partTransforms, poses, type Clip, type Part, type Pose } from './drawing'

const softEasing = 'cubic-bezier(.4, 0, .25, 1)'
/** Overshoots slightly, as most parts do at the end of a clip. */
const springEasing = 'cubic-bezier(.3, 1.5, .5, 1)'
const springMs = 260

/** Clips to play in sequence. A number is a pause in milliseconds. */
type ClipSequence = readonly (ClipName | number)[]

/** Animation of the mascot: plays `intro` once, then repeats `loop` until another animation starts. */
export interface MascotStep {
  readonly intro?: ClipSequence
  readonly loop?: ClipSequence
}

/**
 * Animates one mascot. A new animation interrupts the current one and continues from its position. With
 * reduced motion the pose changes immediately, but each clip still takes its full duration.
 */
export class MascotAnimator {
  readonly element = drawMascot()
  readonly #parts: readonly MovingPart[]
  #pose: Pose
  #running: Animation[] = []
  #lastStepId = 0

  /** `pose`: has to be `hidden` if the clip `appear` plays first. */
  constructor(pose: Pose = 'rest') {
    this.#pose = pose
    this.#parts = findParts(this.element)
    for (const { node, transformFor } of this.#parts) node.style.transform = transformFor(pose)
  }

  get isPlaying(): boolean {
    return this.#running[0]?.playState === 'running'
  }

  /** Resolves to true at the end of the clip, or to false if another animation interrupts it. */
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

  /**
   * Interrupts the current animation. The mascot moves directly to the pose at the end of the current clip.
   */
  stop(): void {
    this.#lastStepId++
    void this.#run({ duration: springMs })
  }

  /** Unless `from` is set, each part starts at its current position, even in the middle of another clip. */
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
      const keyframes = tracks[part]
      if (prefersReducedMotion() || (!keyframes && start === end)) return
      let lastFrame: Keyframe = { transform: start, offset: 0, easing: softEasing }
      const frames = [lastFrame]
      for (const keyframe of keyframes ?? []) {
        const [time = 0, ...offsets] = keyframe.filter((value) => typeof value === 'number')
        lastFrame.easing = keyframe.find((value) => typeof value === 'string') ?? softEasing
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
    // `finished` rejects when another clip cancels this one. `play` then notices that `#lastStepId` has
    // changed.
    return clock.finished.catch(() => undefined)
  }
}

interface MovingPart {
  readonly part: Part
  readonly node: SVGElement
  /** Returns the CSS transform of the part in a pose, shifted by `offsets`. */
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
