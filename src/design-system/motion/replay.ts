import { useEffect, useRef, type RefObject } from 'react'
import { MotionToken, prefersReducedMotion } from '../tokens/motion-token'

const { medium, long } = MotionToken

/** `endless` animations run until they are cancelled. */
const motions = {
  /** Marks a field or row with missing input. */
  shake: {
    frames: [{ translate: '0' }, { translate: '-6px' }, { translate: '12px' }, { translate: '0' }],
    ...medium,
  },
  /** Invites the user to tap: waits for a second, then tilts to both sides. `--tilt` sets the angle. */
  wiggle: {
    frames: [
      { offset: 0.606, rotate: '0deg', scale: 1 },
      { offset: 0.727, rotate: 'calc(var(--tilt, 5deg) * -1)', scale: 1.04 },
      { offset: 0.909, rotate: 'var(--tilt, 5deg)', scale: 1.04 },
      { rotate: '0deg', scale: 1 },
    ],
    ...long,
    duration: 1650,
    endless: true,
  },
} satisfies Record<string, KeyframeEffectOptions & { frames: Keyframe[]; endless?: boolean }>

type MotionName = keyof typeof motions

/** Restarts an animation, even if it is still running. Does nothing if the user prefers reduced motion. */
function replay(element: Element, name: MotionName): Animation | undefined {
  if (prefersReducedMotion()) return
  const {
    frames,
    endless = false,
    ...timing
  }: KeyframeEffectOptions & { frames: Keyframe[]; endless?: boolean } = motions[name]
  for (const running of element.getAnimations()) if (running.id === name) running.cancel()
  return element.animate(frames, { ...timing, id: name, iterations: endless ? Infinity : 1 })
}

/**
 * Replays an animation whenever `signal` changes, and stops it when `signal` is 0 or false:
 *
 *     const consent = useReplay<HTMLLabelElement>('shake', refusedTimes)
 */
export function useReplay<Target extends Element>(
  name: MotionName,
  signal: number | boolean,
): RefObject<Target | null> {
  const target = useRef<Target>(null)
  const lastSignal = useRef<number | boolean>(false)
  useEffect(() => {
    // This effect also runs when a hidden page is shown again. Only endless animations continue then.
    const isNew = signal !== lastSignal.current || 'endless' in motions[name]
    lastSignal.current = signal
    if (!signal || !isNew || !target.current) return
    const animation = replay(target.current, name)
    return () => animation?.cancel()
  }, [name, signal])
  return target
}
