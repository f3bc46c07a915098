import { useImperativeHandle, type Ref } from 'react'
import { prefersReducedMotion } from '../tokens/motion-token'
import { useVisibility } from '../visibility/watch-visibility'
import styles from './video.module.css'

interface VideoProps {
  /** The best format first. */
  sources: readonly string[]
  /** Shown until the first frame is there. */
  poster?: string
  /** What it shows, for those who don't see it. */
  label: string
  /** Called each time it has come to its end; without it the video starts over. */
  onEnd?: () => void
  className?: string
  ref?: Ref<HTMLVideoElement>
}

/**
 * A silent video in the page. It plays while it is seen and rests when it is not; those who want things still start
 * it themselves.
 */
export function Video({ sources, poster, label, onEnd, className, ref }: VideoProps) {
  const isStill = prefersReducedMotion()
  const video = useVisibility<HTMLVideoElement>({
    share: 0.9,
    onShown: () => {
      // A phone that saves power refuses: then the poster stays, with a button to play it.
      if (!isStill) video.current?.play().catch(() => video.current && (video.current.controls = true))
    },
    onHidden: () => video.current?.pause(),
  })
  useImperativeHandle(ref, () => video.current!, [video])

  return (
    <video
      ref={video}
      className={className ? `${styles.video} ${className}` : styles.video}
      poster={poster}
      aria-label={label}
      controls={isStill}
      muted
      playsInline
      loop={!onEnd}
      preload="auto"
      onEnded={onEnd}
    >
      {sources.map((source) => (
        <source key={source} src={source} type={`video/${source.split('.').pop()}`} />
      ))}
    </video>
  )
}
