import { useCallback, useEffect, useRef, useState, type ComponentProps } from 'react'
import styles from './app-image.module.css'

/** Delays before each retry of a failed image, as the server may only be unreachable for a moment. */
const retryDelaysSeconds = [3, 10, 30, 60]

/** Functions that request a failed image again, for all images on the visible page. */
const retries = new Set<() => void>()

/** Requests all failed images on the visible page again. */
export function retryFailedImages(): void {
  for (const retry of retries) retry()
}

/** States that have another name in `data-state` if the image has a placeholder. */
const placeholderStates: Readonly<Record<string, string>> = { loading: 'placeholder', appearing: 'revealed' }

interface AppImageProps extends Omit<ComponentProps<'img'>, 'src' | 'ref' | 'onLoad' | 'onError'> {
  /** Without an address the space stays empty. */
  src: string | null | undefined
  /** Empty for pictures that only repeat the text beside them. */
  alt: string
  fit?: 'contain' | 'cover'
  /** Shows a pulsing grey box while the image loads, and a static one if it fails. */
  placeholder?: boolean
}

export function AppImage(props: AppImageProps) {
  // The `key` resets the state when the address changes.
  return <Picture key={props.src} {...props} />
}

function Picture({ src, alt, fit = 'contain', placeholder, className, style, ...props }: AppImageProps) {
  const [state, setState] = useState<'loading' | 'loaded' | 'appearing' | 'failed'>('loading')
  const attempts = useRef(0)
  // Runs when the page is hidden, so that the retries start over when the user returns to it.
  useEffect(() => () => void (attempts.current = 0), [])
  useEffect(() => {
    if (state !== 'failed') return
    const retry = () => setState('loading')
    const seconds = retryDelaysSeconds[attempts.current++]
    const timer = seconds && setTimeout(retry, seconds * 1000)
    retries.add(retry)
    return () => {
      clearTimeout(timer)
      retries.delete(retry)
    }
  }, [state])

  // Cached images are complete immediately and don't fade in. `useCallback` keeps React from calling the ref
  // again after every render.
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
        // Waits until the image is decoded, because it would be blank before.
        await currentTarget.decode().catch(() => undefined)
        // Images that finish loading out of sight don't fade in.
        const isVisible = currentTarget.checkVisibility()
        setState((current) => (current === 'loaded' || !isVisible ? 'loaded' : 'appearing'))
      }}
      onAnimationEnd={() => setState((current) => (current === 'appearing' ? 'loaded' : current))}
      onError={() => setState('failed')}
    />
  )
}

/** Checks only the file extension, because the address of a photo may contain ".svg" elsewhere. */
function isSvg(src: string): boolean {
  return /^data:image\/svg|^[^?#]*\.svg([?#]|$)/.test(src)
}
