import { readFileSync } from 'node:fs'
import type { Page, Route } from '@playwright/test'
import type { Text } from '../src/l10n/languages'
import { test as base, type App } from './app'

interface DeviceProfile {
  readonly name: string
  readonly locale: string
  readonly width: number
  readonly height: number
}

const phone: DeviceProfile = { name: '', locale: 'en-US', width: 390, height: 844 }
const german: DeviceProfile = { ...phone, name: 'de', locale: 'de-DE' }
const otherLanguages: readonly DeviceProfile[] = [
  { ...phone, name: 'es', locale: 'es-ES' },
  { ...phone, name: 'fr', locale: 'fr-FR' },
  { ...phone, name: 'ru', locale: 'ru-RU' },
  { ...phone, name: 'zh', locale: 'zh-CN' },
]
const small: DeviceProfile = { ...phone, name: 'small', width: 360, height: 640 }
const wide: DeviceProfile = { ...phone, name: 'wide', width: 1280, height: 900 }

/** Saves what the phone shows, once nothing loads any more, as `screens/NAME.png`: of a page of our site all of it. */
export type TakeScreenshot = (name: string, isFullPage?: boolean) => Promise<void>

/** What the app says in the language of the device, by its English text. */
export type Translate = (text: Text) => string

/** `TYPE=200 npm run screens`: as on a phone that is set to larger letters. */
const textSizePercent = process.env.TYPE

export const test = base.extend<{
  device: DeviceProfile
  takeScreenshot: TakeScreenshot
  translate: Translate
}>({
  page: async ({ page }, use) => {
    if (textSizePercent)
      await page.addInitScript((percent) => {
        addEventListener('DOMContentLoaded', () => {
          document.documentElement.style.fontSize = `${percent}%`
        })
      }, textSizePercent)
    await use(page)
  },
  device: [phone, { option: true }],
  locale: ({ device }, use) => use(device.locale),
  viewport: ({ device }, use) => {
    const { width, height } = process.env.SMALL ? small : device
    return use({ width, height })
  },
  translate: ({ device }, use) => {
    const language = device.locale.slice(0, 2)
    if (language === 'en') return use((text) => text)
    const file = new URL(`../src/l10n/texts/${language}.json`, import.meta.url)
    const texts = JSON.parse(readFileSync(file, 'utf8')) as Record<Text, string>
    return use((text) => texts[text])
  },
  takeScreenshot: ({ page, device }, use) =>
    use(async (name, isFullPage) => {
      await page.waitForFunction(() =>
        [...document.images].every((image) => image.complete || image.loading === 'lazy'),
      )
      // Whatever comes in has come in; what moves for ever goes on.
      await page.waitForTimeout(500)
      const folder = device.name && `${device.name}/`
      await page.screenshot({ path: `screens/${folder}${name}.png`, fullPage: isFullPage })
    }),
})

const defaultProfiles = [phone, german, small, wide]
const inAllLanguages = [...defaultProfiles, ...otherLanguages]

/**
 * Walks through screens and shows each: on a phone in English and German, on a small one, and in the frame of wide
 * windows. `LANGUAGES=all npm run screens`: in the other languages too; with `SMALL=1` all of them on a small phone.
 */
export function screens(
  title: string,
  capture: (fixtures: {
    app: App
    page: Page
    takeScreenshot: TakeScreenshot
    translate: Translate
    device: DeviceProfile
  }) => Promise<void>,
  profiles: readonly DeviceProfile[] = defaultProfiles,
): void {
  const selectedProfiles =
    process.env.LANGUAGES === 'all' ? new Set([...profiles, ...otherLanguages]) : profiles
  for (const device of selectedProfiles) {
    test.describe(device.name || 'phone', () => {
      test.use({ device })
      test(title, async ({ app, page, takeScreenshot, translate }) => {
        test.slow()
        await capture({ app, page, takeScreenshot, translate, device })
      })
    })
  }
}

/** What the server is asked there is answered by the test, or not at all. */
export async function mockOperation(
  page: Page,
  operation: string,
  handler: (route: Route) => unknown,
): Promise<void> {
  await page.route('**/graphql', (route) =>
    route.request().postData()?.includes(`"operationName":"${operation}"`)
      ? handler(route)
      : route.fallback(),
  )
}

/** The phone has no answer of the server's any more that could stand in for the next one. */
export async function clearCachedResponses(page: Page): Promise<void> {
  await page.evaluate(() => caches.delete('answers'))
}

export const devices = { phone, german, small, wide, inAllLanguages }
