import { expect, it } from 'vitest'
import { StateHolder } from '../state-holder'
import { type TabStacks, withPages } from './stacks'
import { onFirstPageShown, onTabShown } from './tab-shown'

class TestNavigation extends StateHolder<TabStacks<string>> {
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

it('notifies once for each visit to a tab, and for each return to its first page', () => {
  const navigation = new TestNavigation()
  const visits = { tab: 0, firstPage: 0 }
  onTabShown(navigation, 'ideas', () => visits.tab++)
  onFirstPageShown(navigation, 'ideas', () => visits.firstPage++)
  expect(visits).toEqual({ tab: 1, firstPage: 1 })

  for (const idea of ['boat', 'duck']) {
    navigation.show('ideas', idea)
    navigation.show('ideas')
  }
  expect(visits).toEqual({ tab: 1, firstPage: 3 })

  navigation.show('workshop')
  navigation.show('ideas')
  expect(visits).toEqual({ tab: 2, firstPage: 4 })
})
