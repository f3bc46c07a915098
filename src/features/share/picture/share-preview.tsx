import { useEffect, useRef } from 'react'
import type { ShareFormat } from './paint'
import type { SharePicture } from './share-picture'
import styles from './share-preview.module.css'

interface SharePreviewProps {
  /** null while the picture is being created. */
  picture: SharePicture | null
  format: ShareFormat
  className?: string
}

/** Shows the picture as it will be shared. */
export function SharePreview({ picture, format, className }: SharePreviewProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useEffect(() => {
    if (canvas.current) picture?.paint(canvas.current, format)
  }, [picture, format])
  const classes = [styles.preview, styles[format], className]
  return <canvas ref={canvas} aria-hidden className={classes.filter(Boolean).join(' ')} />
}
