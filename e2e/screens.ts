import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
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
const smallGerman: DeviceProfile = { ...small, name: 'small-de', locale: 'de-DE' }
const wide: DeviceProfile = { ...phone, name: 'wide', width: 1280, height: 900 }

/**
 * Waits until everything has loaded, and saves a screenshot as `screens/NAME.png`. `isFullPage`: include what
 * lies below the screen.
 */
type TakeScreenshot = (name: string, isFullPage?: boolean) => Promise<void>

/** Translates an English text of the app into the language of the device. */
export type Translate = (text: Text) => string

/** Text size that the user has set on the phone: `TEXT_SIZE=200 npm run screens`. */
const textSizePercent = process.env.TEXT_SIZE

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
      // Waits until opening animations have ended. Endless animations continue.
      await page.waitForTimeout(500)
      const folder = device.name && `${device.name}/`
      await page.screenshot({ path: `screens/${folder}${name}.png`, fullPage: isFullPage })
    }),
})

const defaultProfiles = [phone, german, small, wide]
const inTwoLanguages = [phone, german, small, smallGerman]
const inAllLanguages = [...defaultProfiles, ...otherLanguages]

/**
 * Takes screenshots on a phone in English and German, on a small phone, and in a wide window.
 * `LANGUAGES=all npm run screens` adds the other languages. `SMALL=1` takes all screenshots on a small screen.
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

/** Deletes the cached responses, which the app would otherwise show when a request fails. */
export async function clearCachedResponses(page: Page): Promise<void> {
  await page.evaluate(() => caches.delete('answers'))
}

export const devices = { phone, german, inTwoLanguages, inAllLanguages }
