import { beforeEach, expect, test, vi } from 'vitest'
import type { PageNavigator } from '../../core/navigation/page-navigator'
import type { AppConfig } from '../../core/settings/app-config'
import { openOutside } from '../../platform/open-outside'
import { linkInAddress } from './link-in-address'
import { OneLinkBloc } from './one-link-bloc'
import { type LinkPayload, openLinks } from './open-link'

vi.mock('../../platform/open-outside', () => ({ openOutside: vi.fn(() => true) }))

let calls: unknown[][]
beforeEach(() => {
  calls = []
  vi.mocked(openOutside).mockClear()
})

function open(payload: LinkPayload): unknown[][] {
  const record =
    (name: string) =>
    (...values: unknown[]) =>
      void calls.push([name, ...values.filter((value) => value !== undefined)])
  const navigator = { push: record('push'), selectTab: record('tab'), popToFirst: record('first') }
  const config = { server: 'https://our.site' } as AppConfig
  openLinks(
    { navigator: navigator as unknown as PageNavigator, config, showImportDialog: record('import') },
    payload,
  )
  return calls
}

const onNetwork = { tab: 'network' }
const idea = (id: string, source = 'notification') => [['push', '/ideaDetail', { id, source }, onNetwork]]

test.each([
  ['stavlin://ideas/7', idea('7')],
  ['https://stavlin//ideas/7', idea('7')],
  ['stavlin://ideas/7?page_source=leaderboard', idea('7', 'leaderboard')],
  ['stavlin://ideas/7?page_source=Leaderboard', idea('7', 'other')],
  ['stavlin://ideas/7?id=10', idea('10')],
  ['stavlin://ideas/7?id=', []],
  ['stavlin://ideas/7/photos/', [['push', '/ideas_crafts_screen', { ideaId: '7' }, onNetwork]]],
  ['stavlin://publication/p1', [['push', '/photoDetailedScreen', { id: 'p1' }, onNetwork]]],
  ['stavlin://profile/42', [['push', '/userProfileScreen', { source: 'deeplink', userId: '42' }, onNetwork]]],
  ['stavlin://feed/', [['tab', 'network']]],
  ['stavlin:///feed', []],
  [
    'stavlin://scanner',
    [
      ['first', 'workshop'],
      ['push', '/scanner', { source: 'deeplink' }, { tab: 'workshop' }],
    ],
  ],
  [
    'stavlin://scanner/tip',
    [
      ['first', 'workshop'],
      ['push', '/scanner', { source: 'deeplink', forceHowTo: true }, { tab: 'workshop' }],
    ],
  ],
  [
    'stavlin://export/e1',
    [
      ['tab', 'workshop'],
      ['import', 'e1'],
    ],
  ],
  ['not a link', []],
])('the app link %s', (deep_link, expected) => {
  expect(open({ deep_link })).toEqual(expected)
})

test('app links also open in Chrome before version 130, which finds no host in them', () => {
  class OldUrl extends URL {
    override get host() {
      return this.protocol === 'stavlin:' ? '' : super.host
    }
    override get pathname() {
      return this.protocol === 'stavlin:' ? `//${super.host}${super.pathname}` : super.pathname
    }
  }
  vi.stubGlobal('URL', OldUrl)
  open({ deep_link: 'stavlin://profile/42?from=push' })
  vi.unstubAllGlobals()
  expect(calls).toMatchObject([['push', '/userProfileScreen', { userId: '42' }, onNetwork]])
})

test.each([
  ['https://our.site/ideas/7', idea('7')],
  ['https://our.site/Ideas/7', []],
  ['https://our.site/posts/p1', [['push', '/photoDetailedScreen', { id: 'p1' }, onNetwork]]],
  [
    'https://our.site/br%C3%BCckenbauer',
    [['push', '/userProfileScreen', { source: 'deeplink', username: 'brückenbauer' }, onNetwork]],
  ],
  ['https://our.site/', []],
])('the web link %s', (universal_link, expected) => {
  expect(open({ universal_link })).toEqual(expected)
})

test('a link to a page of our site opens it with its query, even if the link names another site', () => {
  open({ universal_link: 'https://elsewhere.example/survey/?from=mail#end' })
  expect(vi.mocked(openOutside).mock.calls).toEqual([['https://our.site/survey?from=mail']])
})

test.each([
  ['https://our.site/', undefined],
  ['https://our.site/ideas/7', { universal_link: 'https://our.site/ideas/7' }],
  ['https://our.site/?deep_link_value=/ideas/7&from=mail', { universal_link: 'https://our.site/ideas/7' }],
  ['https://our.site/?deep_link_value=stavlin://feed', { deep_link: 'stavlin://feed' }],
  ['https://our.site/?deep_link_value=javascript:alert(1)', {}],
])('the app is opened at %s', (address, expected) => {
  const opened: LinkPayload[] = []
  const logAnalyticsEvent = vi.fn()
  const links = new OneLinkBloc({ logAnalyticsEvent }, (payload) => opened.push(payload))
  const reported = linkInAddress(new URL(address))
  if (reported) links.linkReceived(reported)
  links.openPending()
  links.openPending()
  expect(opened).toEqual(expected ? [expected] : [])
})
