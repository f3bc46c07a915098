import { useCallback, useEffect, useRef, useState, type ComponentProps } from 'react'
import styles from './app-image.module.css'

/** In seconds. The server may have been away, so a picture that couldn't be had is asked for a few times more. */
const retryDelaysSeconds = [3, 10, 30, 60]

/** What a picture goes through that has a box until it is there. */
const placeholderStates: Readonly<Record<string, string>> = { loading: 'placeholder', appearing: 'revealed' }

interface AppImageProps extends Omit<ComponentProps<'img'>, 'src' | 'ref' | 'onLoad' | 'onError'> {
  /** Without one the place stays empty. */
  src: string | null | undefined
  /** Empty for pictures that only repeat what stands beside them. */
  alt: string
  fit?: 'contain' | 'cover'
  /** Shows a softly pulsing grey box until the picture is there, and a still one when it can't be loaded. */
  placeholder?: boolean
}

export function AppImage(props: AppImageProps) {
  // A new source is a new picture: it starts from its placeholder again.
  return <Picture key={props.src} {...props} />
}

function Picture({ src, alt, fit = 'contain', placeholder, className, style, ...props }: AppImageProps) {
  const [state, setState] = useState<'loading' | 'loaded' | 'appearing' | 'failed'>('loading')
  const attempts = useRef(0)
  useEffect(() => {
    const seconds = state === 'failed' && retryDelaysSeconds[attempts.current++]
    if (!seconds) return
    const timer = setTimeout(() => setState('loading'), seconds * 1000)
    return () => clearTimeout(timer)
  }, [state])

  // A picture from the cache is complete at once, and then it doesn't fade in. Always the same function, or it would be
  // asked again when a picture has just come.
  const showIfCached = useCallback((image: HTMLImageElement | null) => {
    if (image?.complete && image.naturalWidth) setState('loaded')
  }, [])

  const { width, height } = props
  const classes = [styles.image, className].filter(Boolean).join(' ')
  const boxStyle = { width, height, objectFit: fit, ...style }

  if (src && isSvg(src))
    return (
      <span
        role={alt ? 'img' : undefined}
        aria-label={alt || undefined}
        className={`${classes} ${styles.svg}`}
        style={{ ...boxStyle, maskImage: `url(${JSON.stringify(src)})`, maskSize: fit }}
      />
    )

  if (!src || state === 'failed')
    return (
      <span
        role={alt ? 'img' : undefined}
        aria-label={alt || undefined}
        className={classes}
        data-state={placeholder && src ? 'failed' : undefined}
        style={boxStyle}
      />
    )

  return (
    <img
      decoding="async"
      {...props}
      src={src}
      alt={alt}
      className={classes}
      style={boxStyle}
      data-state={(placeholder && placeholderStates[state]) || state}
      ref={showIfCached}
      onLoad={async ({ currentTarget }) => {
        // All of it has come, but until it is decoded its place would be empty.
        await currentTarget.decode().catch(() => undefined)
        // Nor does one fade in that nobody saw coming.
        const isVisible = currentTarget.checkVisibility()
        setState((current) => (current === 'loaded' || !isVisible ? 'loaded' : 'appearing'))
      }}
      onAnimationEnd={() => setState((current) => (current === 'appearing' ? 'loaded' : current))}
      onError={() => setState('failed')}
    />
  )
}

/** By the file's ending, so that an address that only mentions one elsewhere stays a photo. */
function isSvg(src: string): boolean {
  return /^data:image\/svg|^[^?#]*\.svg([?#]|$)/.test(src)
}
