import { expect, test, vi } from 'vitest'
import { StateHolder } from '../state-holder'
import { BackHandlers } from './back-handlers'
import { PageNavigator } from './page-navigator'
import type { AnyRouteEntry } from './route'
import { currentPage } from './stacks'

class PageBloc extends StateHolder<object> {}

const names = ['/workshop', '/ideas_feed', '/ideaDetail', '/scanner', '/userProfileScreen', '/likeScreen']

/**
 * `visiblePages`: names of the current tab's pages. `openPages`: names of all pages whose holders are not
 * closed.
 */
function startNavigator() {
  const backHandlers = new BackHandlers()
  const openPages: string[] = []
  const entry = (name: string): AnyRouteEntry => ({
    tab: name === '/likeScreen' ? 'network' : undefined,
    load: async () => ({
      name,
      page: () => null,
      open: () => {
        const page = new PageBloc({})
        openPages.push(name)
        page.onClose(() => openPages.splice(openPages.indexOf(name), 1))
        return { page }
      },
    }),
  })
  const root = (name: string) => ({ name, args: {} })
  const navigator = new PageNavigator(
    {
      routes: Object.fromEntries(names.map((name) => [name, entry(name)])),
      roots: {
        workshop: root('/workshop'),
        ideas: root('/ideas_feed'),
        puzzles: root('/ideas_feed'),
        network: root('/ideas_feed'),
        profile: root('/userProfileScreen'),
      },
      services: () => undefined,
      backHandlers,
    },
    'workshop',
  )
  const visiblePages = () => navigator.state.pages[navigator.state.tab].map((page) => page.descriptor.name)
  return { navigator, backHandlers, openPages, visiblePages }
}

const idea = { id: '7', source: 'idea' } as const

test('a page stays open until it leaves the stack, and then returns its result', async () => {
  const { navigator, openPages, visiblePages } = startNavigator()
  navigator.start()
  const result = navigator.push('/ideaDetail', idea)
  await vi.waitFor(() => expect(openPages).toEqual(['/workshop', '/ideaDetail']))

  navigator.selectTab('ideas')
  await vi.waitFor(() => expect(openPages).toContain('/ideas_feed'))
  expect(openPages).toContain('/ideaDetail')
  navigator.selectTab('workshop')

  navigator.pop('built')
  expect(await result).toBe('built')
  expect([visiblePages(), openPages]).toEqual([['/workshop'], ['/workshop', '/ideas_feed']])
})

test('a page only closes itself, however late or often it tries', async () => {
  const { navigator, visiblePages } = startNavigator()
  void navigator.push('/ideaDetail', idea)
  const first = navigator.boundTo(currentPage(navigator.state))
  void navigator.push('/ideaDetail', { ...idea, id: '8' })
  const second = navigator.boundTo(currentPage(navigator.state))
  second.pop()
  second.pop()
  second.popToFirst()
  expect(visiblePages()).toEqual(['/workshop', '/ideaDetail'])

  const replacement = first.replace('/scanner', { source: 'idea' })
  first.pop()
  expect(visiblePages()).toEqual(['/workshop', '/scanner'])
  navigator.popToFirst()
  navigator.pop()
  expect(visiblePages()).toEqual(['/workshop'])
  expect(await replacement).toBeUndefined()
})

test('Back closes a page that has opened on its own tab, and then returns to the first tab', () => {
  const { navigator, visiblePages } = startNavigator()
  void navigator.push('/likeScreen', {})
  expect([navigator.state.tab, navigator.backStackDepth]).toEqual(['network', 2])
  navigator.back()
  navigator.back()
  expect([visiblePages(), navigator.backStackDepth]).toEqual([['/workshop'], 0])
})

test('Back closes overlays, then runs the handlers of the page, and only then closes the page', () => {
  const { navigator, backHandlers, visiblePages } = startNavigator()
  const handled: string[] = []
  const register = (name: string, page?: object) => backHandlers.register(() => handled.push(name), page)
  void navigator.push('/ideaDetail', idea)
  const covered = currentPage(navigator.state)
  register('category', covered)
  register('search', covered)
  void navigator.push('/ideaDetail', { ...idea, id: '8' })
  register('view', currentPage(navigator.state))
  const unregister = register('closed', covered)
  unregister()
  register('sheet')

  expect(navigator.backStackDepth).toBe(6)
  const pagesAfter = [0, 1, 2, 3, 4, 5, 6].map(
    (backs) => navigator.snapshotAfter(backs).pages.workshop.length,
  )
  expect(pagesAfter).toEqual([3, 3, 3, 2, 2, 2, 1])
  const steps: unknown[] = []
  while (navigator.backStackDepth) {
    navigator.back()
    steps.push(handled.pop() ?? visiblePages().length)
  }
  expect(steps).toEqual(['sheet', 'view', 2, 'search', 'category', 1])
})

test('a page is restored from the plain values that it was opened with', () => {
  const { navigator } = startNavigator()
  void navigator.push('/ideaDetail', { ...idea, photo: new Blob() } as never)

  const reloaded = startNavigator()
  reloaded.navigator.restore(structuredClone(navigator.snapshotAfter(0)))
  expect(reloaded.visiblePages()).toEqual(['/workshop', '/ideaDetail'])
  expect(currentPage(reloaded.navigator.state).descriptor.args).toEqual(idea)
})
