import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { ClipName } from './clips'
import type { Pose } from './drawing'
import { MascotAnimator, type MascotStep } from './mascot-animator'
import styles from './mascot.module.css'

interface MascotProps {
  /** Width in pixels, from 44 to 120. Jumps need half of it as free space above the mascot. */
  size?: number
  /** Animation to play. Define it outside the component, because a new object restarts the animation. */
  animation?: MascotStep
  /** Clip that repeats every five seconds, as a shorthand for `animation`. */
  idleClip?: ClipName
  /** Initial pose. */
  pose?: Pose
  /** Set by screens that control the animation themselves. */
  animator?: MascotAnimator
  className?: string
}

/**
 * The app's mascot, a small brick. Place it so that it looks at what the user should do next, and never
 * covers a brick.
 */
export function Mascot({ size = 50, animation, idleClip, pose, animator, className }: MascotProps) {
  const container = useRef<HTMLDivElement>(null)
  const [ownAnimator] = useState(() => animator ?? new MascotAnimator(pose))
  const mascot = animator ?? ownAnimator

  useLayoutEffect(() => container.current?.replaceChildren(mascot.element), [mascot])
  useEffect(() => {
    const step = animation ?? (idleClip && { loop: [idleClip, 5000] })
    if (!step) return
    void mascot.play(step)
    return () => mascot.stop()
  }, [mascot, animation, idleClip])

  return (
    <div
      ref={container}
      className={className ? `${styles.mascot} ${className}` : styles.mascot}
      style={{ width: size }}
    />
  )
}
