import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { ClipName } from './clips'
import { MascotAnimator } from './mascot-animator'
import styles from './mascot.module.css'

interface MascotProps {
  /** 44 to 120 wide. A jump needs half of it free above. */
  size?: number
  /** What it does every five seconds. */
  habit?: ClipName
  /** One that a screen moves by itself. */
  animator?: MascotAnimator
  className?: string
}

/** It looks at what matters next, and never covers a brick. */
export function Mascot({ size = 50, habit, animator, className }: MascotProps) {
  const place = useRef<HTMLDivElement>(null)
  const [own] = useState(() => animator ?? new MascotAnimator())
  const mascot = animator ?? own

  useLayoutEffect(() => place.current?.replaceChildren(mascot.element), [mascot])
  useEffect(() => {
    if (!habit) return
    void mascot.play({ again: [habit, 5000] })
    return () => mascot.stop()
  }, [mascot, habit])

  return (
    <div
      ref={place}
      className={className ? `${styles.mascot} ${className}` : styles.mascot}
      style={{ width: size }}
    />
  )
}
