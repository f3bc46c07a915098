import { useState } from 'react'
import { useNavigator } from '../core/navigation/navigator'
import { route } from '../core/navigation/route'
import { Loader, TopBar } from '../design-system'
import styles from './web-page.module.css'

interface WebPageArguments {
  title: string
  url: string
}

declare module '../core/navigation/route' {
  interface PageArguments {
    '/webViewScreen': WebPageArguments
  }
}

export const webPageRoute = route('/webViewScreen', { open: () => ({}), page: WebPage })

/** A page of our site, or another address, without leaving the app. */
function WebPage({ args: { title, url } }: { args: WebPageArguments }) {
  const navigator = useNavigator()
  const [isLoading, setIsLoading] = useState(true)
  return (
    <div className={styles.page}>
      <TopBar title={title} onBack={() => navigator.pop()} />
      {isLoading && <Loader place="page" delay={300} />}
      <iframe
        title={title}
        src={/^https?:/.test(new URL(url, location.href).protocol) ? url : undefined}
        className={styles.frame}
        // Our own pages need their origin for their fonts; a foreign one can't reach ours anyway.
        // oxlint-disable-next-line react/iframe-missing-sandbox
        sandbox="allow-same-origin allow-scripts allow-forms allow-popups allow-popups-to-escape-sandbox allow-downloads"
        allow="autoplay; fullscreen"
        onLoad={() => setIsLoading(false)}
      />
    </div>
  )
}
