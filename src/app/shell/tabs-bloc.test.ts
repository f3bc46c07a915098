import { expect, test, vi } from 'vitest'
import type { TabStacks } from '../../core/navigation/stacks'
import { StateHolder } from '../../core/state-holder'
import { TabsBloc } from './tabs-bloc'

interface Page {
  readonly descriptor: { readonly name: string }
}

class FakeNavigator extends StateHolder<TabStacks<Page>> {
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
  const navigator = new FakeNavigator()
  const bar = new TabsBloc(navigator, {
    '/ideaDetail': { hasTabBar: false },
    '/userProfileScreen': { tabBarDelayMs: 0 },
    '/scanner': { hasTabBar: false, tabBarDelayMs: 20 },
  })
  const steps: [string, string, boolean, number][] = [
    ['appears after a delay', '/workshop', true, 300],
    ['disappears immediately on the page of an idea', '/ideaDetail', false, 0],
    ['is still hidden just after that page closes', '/workshop', false, 299],
    ['stays hidden if another idea opens before the delay ends', '/ideaDetail', false, 1000],
    ['appears immediately on a profile', '/userProfileScreen', true, 0],
    ['stays visible until the scanner covers it', '/scanner', true, 19],
    ['then disappears', '/scanner', false, 1],
  ]
  for (const [description, name, isShown, delayMs] of steps) {
    navigator.show(name)
    vi.advanceTimersByTime(delayMs)
    expect(bar.state.isBarVisible, description).toBe(isShown)
  }
  navigator.show('/workshop')
  bar.setCovered(true)
  vi.advanceTimersByTime(300)
  expect(bar.state.isBarVisible, 'is hidden while a tip covers the page').toBe(false)
  bar.setCovered(false)
  expect(bar.state.isBarVisible).toBe(true)
  vi.useRealTimers()
})
