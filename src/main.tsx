import './design-system/styles.css'
import './app/frame.css'
import { createRoot } from 'react-dom/client'
import { Shell } from './app/shell/shell'
import { makeServices } from './app/services'
import { roots, routes } from './app/routes'
import { BrowserHistory } from './core/navigation/browser-history'
import { overlays } from './core/navigation/overlays'
import { PageNavigator } from './core/navigation/page-navigator'
import { TabsBloc } from './core/navigation/tabs-bloc'

const services = makeServices()
const navigator = new PageNavigator({ routes, roots, services, overlays }, 'workshop')
const tabs = new TabsBloc(navigator, services.events)
const history = new BrowserHistory(navigator, window)
navigator.subscribe(history.changed)
overlays.subscribe(history.changed)
history.start()
navigator.start()
createRoot(document.getElementById('app')!).render(<Shell navigator={navigator} tabs={tabs} />)
