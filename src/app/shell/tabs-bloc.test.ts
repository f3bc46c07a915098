import { expect, test, vi } from 'vitest'
import type { TabStacks } from '../../core/navigation/stacks'
import { StateHolder } from '../../core/state-holder'
import { TabsBloc } from './tabs-bloc'

interface Page {
  readonly descriptor: { readonly name: string }
}

class Pages extends StateHolder<TabStacks<Page>> {
  constructor() {
    const page = [{ descriptor: { name: '/workshop' } }]
    super({
      tab: 'workshop',
      pages: { workshop: page, ideas: page, puzzles: page, network: page, profile: page },
    })
  }

  show(name: string): void {
    this.emit({ pages: { ...this.state.pages, workshop: [{ descriptor: { name } }] } })
  }
}

test('the tab bar follows the newest page', () => {
  vi.useFakeTimers()
  const pages = new Pages()
  const bar = new TabsBloc(pages, {
    '/ideaDetail': { hasTabBar: false },
    '/userProfileScreen': { tabBarDelayMs: 0 },
    '/scanner': { hasTabBar: false, tabBarDelayMs: 20 },
  })
  const steps: [string, string, boolean, number][] = [
    ['comes after a while', '/workshop', true, 300],
    ['goes at once over an idea', '/ideaDetail', false, 0],
    ['waits when the idea closes', '/workshop', false, 299],
    ['does not come over the next idea', '/ideaDetail', false, 1000],
    ['is there at once on a profile', '/userProfileScreen', true, 0],
    ['stays until the scanner covers it', '/scanner', true, 19],
    ['then goes', '/scanner', false, 1],
  ]
  for (const [what, name, isShown, after] of steps) {
    pages.show(name)
    vi.advanceTimersByTime(after)
    expect(bar.state.isBarVisible, what).toBe(isShown)
  }
  pages.show('/workshop')
  bar.setCovered(true)
  vi.advanceTimersByTime(300)
  expect(bar.state.isBarVisible, 'a tip covers the page').toBe(false)
  bar.setCovered(false)
  expect(bar.state.isBarVisible).toBe(true)
  vi.useRealTimers()
})
