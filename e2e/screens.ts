import type { Page } from '@playwright/test'
import { test as base, type App } from './app'

export { expect } from './app'

interface Look {
  readonly name: string
  readonly locale: string
  readonly width: number
  readonly height: number
}

const phone: Look = { name: '', locale: 'en-US', width: 390, height: 844 }
const german: Look = { ...phone, name: 'de', locale: 'de-DE' }
const small: Look = { ...phone, name: 'small', width: 360, height: 640 }
const wide: Look = { ...phone, name: 'wide', width: 1280, height: 900 }

/** Saves what the phone shows, once nothing loads any more, as `screens/NAME.png`. */
export type Show = (name: string) => Promise<void>

/** `TYPE=200 npm run screens`: as on a phone that is set to larger letters. */
const type = process.env.TYPE

export const test = base.extend<{ look: Look; show: Show }>({
  page: async ({ page }, use) => {
    if (type)
      await page.addInitScript((percent) => {
        addEventListener('DOMContentLoaded', () => {
          document.documentElement.style.fontSize = `${percent}%`
        })
      }, type)
    await use(page)
  },
  look: [phone, { option: true }],
  locale: ({ look }, use) => use(look.locale),
  viewport: ({ look }, use) => use({ width: look.width, height: look.height }),
  show: ({ page, look }, use) =>
    use(async (name) => {
      await page.waitForFunction(() =>
        [...document.images].every((image) => image.complete || image.loading === 'lazy'),
      )
      // Whatever comes in has come in; what moves for ever goes on.
      await page.waitForTimeout(500)
      const folder = look.name && `${look.name}/`
      await page.screenshot({ path: `screens/${folder}${name}.png` })
    }),
})

/**
 * Walks through screens and shows each: on a phone in English and German, on a small one, and in the frame of wide
 * windows.
 */
export function screens(
  title: string,
  walk: (walker: { app: App; page: Page; show: Show; look: Look }) => Promise<void>,
  looks: readonly Look[] = [phone, german, small, wide],
): void {
  for (const look of looks) {
    test.describe(look.name || 'phone', () => {
      test.use({ look })
      test(title, async ({ app, page, show }) => {
        test.slow()
        await walk({ app, page, show, look })
      })
    })
  }
}

export const looks = { phone, german, small, wide }
