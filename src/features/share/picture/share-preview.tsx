import { useEffect, useRef } from 'react'
import type { ShareForm } from './paint'
import type { SharePicture } from './share-picture'
import styles from './share-preview.module.css'

interface SharePreviewProps {
  /** null: it is still being made. */
  picture: SharePicture | null
  form: ShareForm
  className?: string
}

/** The picture as it will be sent. */
export function SharePreview({ picture, form, className }: SharePreviewProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useEffect(() => {
    if (canvas.current) picture?.paint(canvas.current, form)
  }, [picture, form])
  const classes = [styles.preview, styles[form], className]
  return <canvas ref={canvas} aria-hidden className={classes.filter(Boolean).join(' ')} />
}
