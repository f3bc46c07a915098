import { expect, test, vi } from 'vitest'
import { StateHolder } from '../state-holder'
import { BackHandlers } from './back-handlers'
import { PageNavigator } from './page-navigator'
import type { AnyRouteEntry } from './route'
import { currentPage } from './stacks'

class PageBloc extends StateHolder<object> {}

const names = ['/workshop', '/ideas_feed', '/ideaDetail', '/scanner', '/userProfileScreen', '/likeScreen']

/** The shown tab's pages as their names; `open` stands for those whose holders live. */
function start() {
  const backSteps = new BackHandlers()
  const open: string[] = []
  const entry = (name: string): AnyRouteEntry => ({
    tab: name === '/likeScreen' ? 'network' : undefined,
    load: async () => ({
      name,
      page: () => null,
      open: () => {
        const page = new PageBloc({})
        open.push(name)
        page.onClose(() => open.splice(open.indexOf(name), 1))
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
      backSteps,
    },
    'workshop',
  )
  const shown = () => navigator.state.pages[navigator.state.tab].map((page) => page.descriptor.name)
  return { navigator, backSteps, open, shown }
}

const idea = { id: '7', source: 'idea' } as const

test('a page lives from its opening until it leaves the stack, and gives its result then', async () => {
  const { navigator, open, shown } = start()
  navigator.start()
  const result = navigator.push('/ideaDetail', idea)
  await vi.waitFor(() => expect(open).toEqual(['/workshop', '/ideaDetail']))

  navigator.selectTab('ideas')
  await vi.waitFor(() => expect(open).toContain('/ideas_feed'))
  expect(open).toContain('/ideaDetail')
  navigator.selectTab('workshop')

  navigator.pop('built')
  expect(await result).toBe('built')
  expect([shown(), open]).toEqual([['/workshop'], ['/workshop', '/ideas_feed']])
})

test('a page closes itself only, however late or often it tries', async () => {
  const { navigator, shown } = start()
  void navigator.push('/ideaDetail', idea)
  const first = navigator.boundTo(currentPage(navigator.state))
  void navigator.push('/ideaDetail', { ...idea, id: '8' })
  const second = navigator.boundTo(currentPage(navigator.state))
  second.pop()
  second.pop()
  second.popToFirst()
  expect(shown()).toEqual(['/workshop', '/ideaDetail'])

  const replacement = first.replace('/scanner', { source: 'idea' })
  first.pop()
  expect(shown()).toEqual(['/workshop', '/scanner'])
  navigator.popToFirst()
  navigator.pop()
  expect(shown()).toEqual(['/workshop'])
  expect(await replacement).toBeUndefined()
})

test('Back closes what lies over the page first; the notification centre opens on its own tab', () => {
  const { navigator, shown } = start()
  void navigator.push('/likeScreen', {})
  expect([navigator.state.tab, navigator.backStackDepth]).toEqual(['network', 2])
  navigator.back()
  navigator.back()
  expect([shown(), navigator.backStackDepth]).toEqual([['/workshop'], 0])
})

test('Back leads out of the steps of a page once the pages above it are closed', () => {
  const { navigator, backSteps, shown } = start()
  const done: string[] = []
  const opened = (name: string, page?: object) => backSteps.register(() => done.push(name), page)
  void navigator.push('/ideaDetail', idea)
  const covered = currentPage(navigator.state)
  opened('category', covered)
  opened('search', covered)
  void navigator.push('/ideaDetail', { ...idea, id: '8' })
  opened('view', currentPage(navigator.state))
  const closed = opened('closed again', covered)
  closed()
  opened('sheet')

  expect(navigator.backStackDepth).toBe(6)
  const pagesAfter = [0, 1, 2, 3, 4, 5, 6].map(
    (backs) => navigator.snapshotAfter(backs).pages.workshop.length,
  )
  expect(pagesAfter).toEqual([3, 3, 3, 2, 2, 2, 1])
  const steps: unknown[] = []
  while (navigator.backStackDepth) {
    navigator.back()
    steps.push(done.pop() ?? shown().length)
  }
  expect(steps).toEqual(['sheet', 'view', 2, 'search', 'category', 1])
})

test('a page is built anew from the plain values that it was opened with', () => {
  const { navigator } = start()
  void navigator.push('/ideaDetail', { ...idea, photo: new Blob() } as never)

  const later = start()
  later.navigator.restore(structuredClone(navigator.snapshotAfter(0)))
  expect(later.shown()).toEqual(['/workshop', '/ideaDetail'])
  expect(currentPage(later.navigator.state).descriptor.args).toEqual(idea)
})
