import { type CSSProperties, useState } from 'react'
import { Icon } from '../icon/icon'
import { Pressable } from '../pressable/pressable'
import { prefersReducedMotion } from '../tokens/motion-token'
import { useVisibility } from '../visibility/use-visibility'
import styles from './video.module.css'

interface VideoProps {
  /** Addresses of the video in several formats, the best one first. */
  sources: readonly string[]
  /** Width divided by height. */
  ratio: number
  /** Picture that is shown if the video takes long to load or can't be played. */
  poster?: string
  /** Accessible name. */
  label: string
  /** Called when the video has ended. Without it, the video plays in a loop. */
  onEnd?: () => void
  /** Called when the user taps the video, to show it larger. */
  onExpand?: () => void
  className?: string
}

/** Silent video that plays while it is visible. Users who prefer reduced motion get a play button instead. */
export function Video({ sources, ratio, poster, label, onEnd, onExpand, className }: VideoProps) {
  const [isManual, setManual] = useState(prefersReducedMotion)
  const [isPlaying, setPlaying] = useState(false)
  const play = () =>
    video.current?.play().catch((error: unknown) => {
      // In power saving mode, some phones play videos only after a tap.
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
