import { useLayoutEffect, useRef } from 'react'
import styles from './viewfinder.module.css'

/** What was photographed. The picture itself belongs to whoever gives it. */
export function Picture({ still }: { still: ImageBitmap }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    canvas.current?.getContext('2d')?.drawImage(still, 0, 0)
  }, [still])
  return <canvas ref={canvas} width={still.width} height={still.height} className={styles.picture} />
}
