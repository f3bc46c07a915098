import { useNavigator } from '../core/navigation/navigator'
import { route } from '../core/navigation/route'
import { TopBar, WebFrame, type WebPage } from '../design-system'
import styles from './web-page.module.css'

declare module '../core/navigation/route' {
  interface PageArguments {
    '/webViewScreen': WebPage
  }
}

export const webPageRoute = route('/webViewScreen', { open: () => ({}), page: WebPageScreen })

/** Shows a page of our site, or another website, within the app. */
function WebPageScreen({ args }: { args: WebPage }) {
  const navigator = useNavigator()
  return (
    <div className={styles.page}>
      <TopBar title={args.title} onBack={() => navigator.pop()} />
      <WebFrame {...args} />
    </div>
  )
}
