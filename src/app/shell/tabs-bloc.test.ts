import { expect, test, vi } from 'vitest'
import type { Stacks } from '../../core/navigation/stacks'
import { StateHolder } from '../../core/state-holder'
import { TabsBloc } from './tabs-bloc'

interface Page {
  readonly place: { readonly name: string }
}

class Pages extends StateHolder<Stacks<Page>> {
  constructor() {
    const page = [{ place: { name: '/workshop' } }]
    super({
      tab: 'workshop',
      pages: { workshop: page, ideas: page, puzzles: page, network: page, profile: page },
    })
  }

  show(name: string): void {
    this.emit({ pages: { ...this.state.pages, workshop: [{ place: { name } }] } })
  }
}

test('the tab bar follows the newest page', () => {
  vi.useFakeTimers()
  const pages = new Pages()
  const bar = new TabsBloc(pages, {
    '/ideaDetail': { hasTabBar: false },
    '/userProfileScreen': { tabBarDelay: 0 },
    '/scanner': { hasTabBar: false, tabBarDelay: 20 },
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
    expect(bar.state.barShown, what).toBe(isShown)
  }
  pages.show('/workshop')
  bar.setCovered(true)
  vi.advanceTimersByTime(300)
  expect(bar.state.barShown, 'a tip covers the page').toBe(false)
  bar.setCovered(false)
  expect(bar.state.barShown).toBe(true)
  vi.useRealTimers()
})
