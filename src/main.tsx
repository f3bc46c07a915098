import './design-system/styles.css'
import './app/frame.css'
import { createRoot } from 'react-dom/client'
import { Root } from './app/root'
import { makeServices } from './app/services'
import { takeSplashAway } from './app/splash'
import { runSignedInStartUp, runStartUpAfterFirstPage, startServices } from './app/start'
import { StartFailed } from './app/start-failed'

const root = createRoot(document.getElementById('app')!)

/** Not awaited here: the texts of a language are a file that needs this one to have ended. */
async function start(): Promise<void> {
  const services = makeServices()
  await startServices(services)
  runSignedInStartUp(services)
  const drawn = () => {
    performance.mark('first screen')
    takeSplashAway()
    runStartUpAfterFirstPage(services)
  }
  root.render(<Root services={services} onDrawn={drawn} />)
}

start().catch((error: unknown) => {
  console.error('The app could not be started:', error)
  takeSplashAway()
  root.render(<StartFailed />)
})
