import { useEffect, useState } from 'react'
import { onNetworkChange } from '../../platform/connection'
import { ErrorState } from '../error-state/error-state'
import { Loader } from '../loader/loader'
import styles from './web-frame.module.css'

export interface WebPage {
  title: string
  url: string
}

// Our own pages need their origin for their fonts; a foreign one can't reach ours anyway.
const sandbox =
  'allow-same-origin allow-scripts allow-forms allow-popups allow-popups-to-escape-sandbox allow-downloads'

/** Loads a page unseen, so that it stands at once when it is opened: the browser keeps it and all that it needs. */
export function PreloadedPage({ title, url }: WebPage) {
  // Another address in the same frame would be a step for the phone's Back.
  // oxlint-disable-next-line react/iframe-missing-sandbox
  return <iframe key={url} title={title} src={url} className={styles.preloaded} sandbox={sandbox} />
}

/** A page of our site, or another address, within the app. It fills its place. */
export function WebFrame({ title, url }: WebPage) {
  const [status, setStatus] = useState<'loading' | 'success' | 'error'>('loading')
  const hasFailed = status === 'error'
  useEffect(() => (hasFailed ? onNetworkChange(() => setStatus('loading')) : undefined), [hasFailed])

  const address = new URL(url, location.href)
  if (hasFailed || !/^https?:$/.test(address.protocol))
    return <ErrorState onRetry={() => setStatus('loading')} />
  return (
    <div className={styles.container}>
      <iframe
        title={title}
        src={address.href}
        className={styles.frame}
        // oxlint-disable-next-line react/iframe-missing-sandbox
        sandbox={sandbox}
        allow="autoplay; fullscreen"
        onLoad={({ currentTarget: frame }) => {
          // Where one of our own pages should be, the browser's "no connection" is a stranger.
          const hasLoaded = address.origin !== location.origin || frame.contentDocument
          setStatus(hasLoaded ? 'success' : 'error')
        }}
      />
      {status === 'loading' && (
        <div className={styles.loader}>
          <Loader placement="page" />
        </div>
      )}
    </div>
  )
}
