import { useEffect, useState } from 'react'
import { onNetworkChange } from '../../platform/connection'
import { ErrorState } from '../error-state/error-state'
import { Loader } from '../loader/loader'
import styles from './web-frame.module.css'

export interface WebPage {
  title: string
  url: string
}

// `allow-same-origin` lets our own pages load their fonts. Pages of other sites keep their own origin, so
// they can't access the app.
const sandbox =
  'allow-same-origin allow-scripts allow-forms allow-popups allow-popups-to-escape-sandbox allow-downloads'

/** Loads a page invisibly, so that the browser has it in its cache when the user opens it. */
export function PreloadedPage({ title, url }: WebPage) {
  // The `key` creates a new frame for each address. Changing the address of a frame would add an entry to the
  // browser history.
  return <iframe key={url} title={title} src={url} className={styles.preloaded} sandbox={sandbox} />
}

/** Shows a web page inside the app, from our own site or another one. */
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
        sandbox={sandbox}
        allow="autoplay; fullscreen"
        onLoad={({ currentTarget: frame }) => {
          // The error page of the browser has another origin, so `contentDocument` is null when one of our
          // pages fails to load.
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
