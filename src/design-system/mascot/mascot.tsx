import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { ClipName } from './clips'
import type { Pose } from './drawing'
import { MascotAnimator, type MascotStep } from './mascot-animator'
import styles from './mascot.module.css'

interface MascotProps {
  /** 44 to 120 wide. A jump needs half of it free above. */
  size?: number
  /** What it does meanwhile. Keep it outside the view, or it starts anew with every drawing. */
  animation?: MascotStep
  /** The same for one thing that it does every five seconds. */
  idleClip?: ClipName
  /** How it stands until then. */
  pose?: Pose
  /** One that a screen moves by itself. */
  animator?: MascotAnimator
  className?: string
}

/** It looks at what matters next, and never covers a brick. */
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
