import { AppImage } from '../image/app-image'

interface SilhouetteProps {
  src: string | null | undefined
  /** From 0, black, to 1, white. */
  shade?: number
  className?: string
}

/** A picture as a plain shape: known by its outline alone. */
export function Silhouette({ src, shade = 1, className }: SilhouetteProps) {
  return (
    <AppImage src={src} alt="" className={className} style={{ filter: `brightness(0) invert(${shade})` }} />
  )
}
