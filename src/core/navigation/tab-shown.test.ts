import { expect, it } from 'vitest'
import { StateHolder } from '../state-holder'
import { type TabStacks, withPages } from './stacks'
import { onFirstPageShown, onTabShown } from './tab-shown'

class Navigation extends StateHolder<TabStacks<string>> {
  constructor() {
    const first = ['first']
    super({
      tab: 'ideas',
      pages: { workshop: first, ideas: first, puzzles: first, network: first, profile: first },
    })
  }

  show(tab: 'ideas' | 'workshop', ...pages: string[]): void {
    this.emit(withPages({ ...this.state, tab }, tab, ['first', ...pages]))
  }
}

it('counts a visit to a tab once, however many pages are opened there, and each return to its first page', () => {
  const navigation = new Navigation()
  const seen = { tab: 0, firstPage: 0 }
  onTabShown(navigation, 'ideas', () => seen.tab++)
  onFirstPageShown(navigation, 'ideas', () => seen.firstPage++)
  expect(seen).toEqual({ tab: 1, firstPage: 1 })

  for (const idea of ['boat', 'duck']) {
    navigation.show('ideas', idea)
    navigation.show('ideas')
  }
  expect(seen).toEqual({ tab: 1, firstPage: 3 })

  navigation.show('workshop')
  navigation.show('ideas')
  expect(seen).toEqual({ tab: 2, firstPage: 4 })
})
