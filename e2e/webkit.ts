import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { test as base, expect } from '@playwright/test'
import type { LanguageCode } from '../src/l10n'
import { hasWebKit } from '../tools/browser.js'
import { runFolder } from './run-folder'

type ElementReference = Readonly<Record<string, string>>

/**
 * The app in WebKit, the browser engine of iPhones. Playwright can't control Debian's WebKit, so this class
 * uses the WebDriver protocol.
 */
class Phone {
  constructor(
    private readonly sessionUrl: string,
    private readonly appUrl = '',
  ) {}

  /** Sends a WebDriver command and returns the value of its response. */
  async send<Value>(method: string, command = '', body?: object): Promise<Value> {
    const response = await fetch(this.sessionUrl + command, { method, body: body && JSON.stringify(body) })
    const { value } = (await response.json()) as { value: Value & { error?: string; message?: string } }
    if (value?.error) throw new Error(`${value.error}: ${value.message}`)
    return value
  }

  run<Result>(script: string): Promise<Result> {
    return this.send('POST', '/execute/sync', { script, args: [] })
  }

  async open(): Promise<void> {
    await this.send('POST', '/url', { url: this.appUrl })
  }

  async reload(): Promise<void> {
    // A page appears just before the browser's history is updated. No user reloads within that moment.
    await wait(400)
    await this.send('POST', '/refresh', {})
  }

  async pressBack(): Promise<void> {
    await this.send('POST', '/back', {})
  }

  /** Sets preferences, as if the user had been here before. */
  async setStorageFlags(...keys: readonly string[]): Promise<void> {
    for (const key of keys) await this.run(`localStorage.setItem('${key}', 'true')`)
  }

  /** Reloads the page in another language. */
  async switchLanguage(language: LanguageCode): Promise<void> {
    await this.run(`localStorage.setItem('userLocaleKey', '"${language}"')`)
    await this.reload()
  }

  async waitForText(text: string, timeout = 30_000): Promise<void> {
    await expect.poll(() => this.run('return document.body.innerText'), { timeout }).toContain(text)
  }

  /** Taps the button or link whose name begins with `name`, as soon as nothing covers it. */
  async tap(name: string): Promise<void> {
    const findScript = `return [...document.querySelectorAll('button:enabled, a')].find((element) =>
      element.checkVisibility({ visibilityProperty: true }) && !element.closest('[inert]') &&
      (element.ariaLabel ?? element.innerText).trim().startsWith('${name}'))`
    await expect(async () => {
      const element = await this.run<ElementReference | null>(findScript)
      expect(element).not.toBeNull()
      // A button that has just appeared may still move, and the app ignores the second tap of a double tap.
      // So this waits as long as a real user would.
      const nextFrameScript = 'requestAnimationFrame(() => requestAnimationFrame(arguments[0]))'
      await this.send('POST', '/execute/async', { script: nextFrameScript, args: [] })
      await wait(400)
      await this.#sendToElement(element!, 'click', {})
    }, `“${name}” can be tapped`).toPass({ timeout: 30_000, intervals: [200] })
  }

  async fill(text: string, selector: string): Promise<void> {
    const element = await this.send<ElementReference>('POST', '/element', {
      using: 'css selector',
      value: selector,
    })
    await this.#sendToElement(element, 'value', { text })
  }

  /**
   * Chooses a photo in the scanner. The file dialog can't be controlled, so it is suppressed and the file is
   * set directly.
   */
  async scan(photo: string): Promise<void> {
    await this.run('HTMLInputElement.prototype.click = () => {}')
    await this.tap('Choose from library')
    await this.fill(photo, 'input[type=file]')
    await this.waitForText('parts scanned', 90_000)
  }

  async #sendToElement(element: ElementReference, command: string, body: object): Promise<void> {
    await this.send('POST', `/element/${Object.values(element)[0]}/${command}`, body)
  }
}

export const test = base.extend<{ phone: Phone }>({
  phone: async ({ baseURL }, use, info) => {
    test.skip(!hasWebKit, 'WebKit is not installed')
    // Xvfb and WebKitWebDriver each get an unused screen and port, so that tests can run in parallel.
    const virtualScreen = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '800x1000x24'], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    })
    const [display] = await once(virtualScreen.stdio[3]!, 'data')
    const port = await freePort()
    const driver = spawn('WebKitWebDriver', [`--port=${port}`], {
      stdio: 'ignore',
      env: {
        ...process.env,
        DISPLAY: `:${String(display).trim()}`,
        LIBGL_ALWAYS_SOFTWARE: '1',
        // Otherwise the page hangs when the camera closes.
        WEBKIT_GST_DISABLE_GL_SINK: '1',
        // WebKit's sandbox doesn't work for root or in a container. The tests don't need it, because they
        // open only our own pages.
        WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1',
      },
    })
    try {
      const sessionsUrl = `http://127.0.0.1:${port}/session`
      const browserOptions = { args: ['--automation', '--enable-mock-capture-devices=true'] }
      const capabilities = { alwaysMatch: { 'webkitgtk:browserOptions': browserOptions } }
      await expect(() => fetch(sessionsUrl)).toPass()
      const { sessionId } = await new Phone(sessionsUrl).send<{ sessionId: string }>('POST', '', {
        capabilities,
      })
      const phone = new Phone(`${sessionsUrl}/${sessionId}`, baseURL)
      await phone.send('POST', '/window/rect', { x: 0, y: 0, width: 447, height: 844 })
      await use(phone)
      if (info.status !== info.expectedStatus) {
        const screenshot = await phone.send<string>('GET', '/screenshot')
        writeFileSync(info.outputPath('webkit.png'), screenshot, 'base64')
      }
      await phone.send('DELETE')
    } finally {
      driver.kill()
      virtualScreen.kill()
    }
    expect(readWebKitCrashes()).toEqual([])
  },
})

/** Returns the crashes that the app has reported from WebKit. */
function readWebKitCrashes(): readonly string[] {
  const log = join(runFolder, 'data/logs/crashes.jsonl')
  if (!existsSync(log)) return []
  return readFileSync(log, 'utf8')
    .split('\n')
    .filter((line) => line && !line.includes('Chrome'))
}

async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  server.close()
  return port
}
