import { AppImage } from '../image/app-image'

interface SilhouetteProps {
  src: string | null | undefined
  /** Brightness, from 0 (black) to 1 (white). */
  shade?: number
  className?: string
}

/** Shows only the outline of a picture, filled with a single colour. */
export function Silhouette({ src, shade = 1, className }: SilhouetteProps) {
  return (
    <AppImage src={src} alt="" className={className} style={{ filter: `brightness(0) invert(${shade})` }} />
  )
}
