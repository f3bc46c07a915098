import { useLayoutEffect, useRef } from 'react'
import type { Edges } from './crop'
import { useDecodedPhoto } from './decoded-photos'
import styles from './photo-crop.module.css'

interface PhotoCropProps {
  /** The scan photo's address. */
  photo: string
  /** In the photo's pixels. It is stretched to the place, so cut a square for a square. */
  crop: Edges
  /** What is seen; empty where the text beside it says so. */
  alt: string
  className?: string
}

/** No part of a photo needs more, not even one that fills the screen. */
const largest = 800

/** A part cut out of the scan photo. It fills its place. */
export function PhotoCrop({ photo, crop, alt, className }: PhotoCropProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const picture = useDecodedPhoto(photo)
  const { left, top, right, bottom } = crop

  useLayoutEffect(() => {
    const pen = canvas.current?.getContext('2d')
    // A photo that was freed while its tab was hidden has no width; it is on its way again.
    if (!pen || !picture?.width) return
    const [width, height] = [right - left, bottom - top]
    const scale = Math.min(1, largest / Math.max(width, height))
    pen.canvas.width = Math.round(width * scale)
    pen.canvas.height = Math.round(height * scale)
    pen.imageSmoothingQuality = 'high'
    pen.drawImage(picture, left, top, width, height, 0, 0, pen.canvas.width, pen.canvas.height)
  }, [picture, left, top, right, bottom])

  return (
    <canvas
      ref={canvas}
      role={alt ? 'img' : undefined}
      aria-label={alt || undefined}
      aria-hidden={!alt}
      className={className ? `${styles.crop} ${className}` : styles.crop}
    />
  )
}
