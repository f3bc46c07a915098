import { type CSSProperties, useState } from 'react'
import { Icon } from '../icon/icon'
import { Pressable } from '../pressable/pressable'
import { prefersReducedMotion } from '../tokens/motion-token'
import { useVisibility } from '../visibility/watch-visibility'
import styles from './video.module.css'

interface VideoProps {
  /** The best format first. */
  sources: readonly string[]
  /** Its width by its height. */
  ratio: number
  /** Stands in when the video is long in coming, or can't be shown at all. */
  poster?: string
  /** What it shows, for those who don't see it. */
  label: string
  /** Called each time it has come to its end; without it the video starts over. */
  onEnd?: () => void
  /** A tap anywhere on it shows it large. */
  onExpand?: () => void
  className?: string
}

/**
 * A silent video in the page. It plays while it is seen and rests when it is not; those who want things still start
 * and stop it themselves.
 */
export function Video({ sources, ratio, poster, label, onEnd, onExpand, className }: VideoProps) {
  const [isManual, setManual] = useState(prefersReducedMotion)
  const [isPlaying, setPlaying] = useState(false)
  const play = () =>
    video.current?.play().catch((error: unknown) => {
      // A phone that saves power wants to be asked by a tap.
      if (error instanceof DOMException && error.name === 'NotAllowedError') setManual(true)
    })
  const video = useVisibility<HTMLVideoElement>({
    threshold: 0.9,
    onShown: () => !isManual && void play(),
    onHidden: () => video.current?.pause(),
  })

  return (
    <div className={className ? `${styles.container} ${className}` : styles.container}>
      <div className={styles.area}>
        <div className={styles.frame} style={{ '--ratio': ratio } as CSSProperties}>
          {poster && <img src={poster} alt="" className={styles.poster} />}
          <video
            ref={video}
            className={styles.video}
            aria-label={label}
            muted
            playsInline
            loop={!onEnd}
            preload="auto"
            onPlay={() => setPlaying(true)}
            onPause={() => setPlaying(false)}
            onEnded={onEnd}
          >
            {sources.map((source) => (
              <source key={source} src={source} type={`video/${source.split('.').pop()}`} />
            ))}
          </video>
        </div>
      </div>
      {onExpand && (
        <Pressable className={styles.expand} aria-label={label} onClick={onExpand}>
          <Icon name="expand" className={styles.expandIcon} />
        </Pressable>
      )}
      {isManual && (
        <Pressable
          className={styles.play}
          aria-label={label}
          aria-pressed={isPlaying}
          onClick={() => (isPlaying ? video.current?.pause() : void play())}
        >
          <Icon name="play" size={32} />
        </Pressable>
      )}
    </div>
  )
}
