import { afterEach, describe, expect, it } from 'vitest'
import {
  initialOf,
  type LanguageCode,
  resolveLocale,
  switchLanguage,
  supportedLanguageCodes,
  getText,
} from '.'
import { languages } from './languages'
import type { Messages } from './messages/messages'
import { withWordBreaks } from './messages/word-breaks'

afterEach(() => switchLanguage('en'))

it.each<[string[], LanguageCode]>([
  [[], 'en'],
  [['de-AT'], 'de'],
  [['fr-CA', 'en-GB'], 'fr'],
  [['pt-BR'], 'en'],
  [['it-IT', 'es-MX'], 'es'],
  [['en-DE'], 'en'],
  [['pl-DE'], 'de'],
  [['zh-Hant-TW'], 'zh'],
  [['de-CH', 'de-AT'], 'de'],
  [['en-GB', 'en-IE', 'de-DE'], 'en'],
  [['pt-BR', 'en-GB', 'de-DE'], 'de'],
  [['iw', 'mo-MD', 'not a locale'], 'en'],
  [['ru_RU'], 'ru'],
])('chooses the language by the preferred locales %j: %s', (preferred, shown) => {
  expect(resolveLocale(preferred)).toBe(shown)
})

describe('every language', async () => {
  const loaded = await Promise.all(
    supportedLanguageCodes.map(async (code) => ({ code, ...(await languages[code]()) })),
  )
  const keys = Object.keys(loaded.find(({ code }) => code === 'de')?.texts ?? {}).sort()

  it.each(loaded.filter(({ texts }) => texts))('has all texts: $code', ({ texts = {} }) => {
    expect(Object.keys(texts).sort()).toEqual(keys)
    for (const [english, translation] of Object.entries(texts)) {
      expect(translation.trim(), english).not.toBe('')
      expect(translation.match(/%d/g), english).toEqual(english.match(/%d/g))
      // Phones show control characters as empty boxes.
      expect(translation, english).not.toMatch(/[^\P{Cc}\n]/u)
    }
  })

  it.each<[LanguageCode, RegExp]>([
    ['de', /\.\.\.|["”]/],
    ['es', /\.\.\.|["“”]/],
    ['fr', /\.\.\.|["“”]|[^\u202f][!?;]|[^\u00a0][:»]|«[^\u00a0]/],
    // Russian uses “ only at the end of a nested „quote“.
    ['ru', /\.\.\.|["”]|(?<!„[^“]*)“|ё| —/i],
    ['zh', /\.\.\.|\p{Script=Han}[,.:;!?()]/u],
  ])('uses the punctuation of its readers: %s', (code, wrongPunctuation) => {
    const { texts = {} } = loaded.find((language) => language.code === code)!
    expect(Object.values<string>(texts).filter((text) => wrongPunctuation.test(text))).toEqual([])
  })

  const values: { [Name in Exclude<keyof Messages, `${string}Caption`>]: Parameters<Messages[Name]>[0] } = {
    pocketNumberLabel: { count: 1234 },
    pileInPocketNotice: { count: 1234 },
    userBlockedNotice: { name: 'bee' },
    blockUserAction: { name: 'bee' },
    newCollectibleInSet: { set: 'Zoo' },
    puzzlesCountLead: { count: 1234 },
    ideasCountTail: { count: 1234 },
    morePuzzlesToGo: { count: 1234 },
    reviewedOfTotal: { done: 3, total: 1234 },
    bricksReviewedOfTotal: { done: 3, total: 1234 },
    bricksReviewedPercent: { percent: 45 },
    pickedOfTotal: { done: 3, total: 1234 },
    pickPieces: { count: 1234 },
    totalCount: { count: 1234 },
    matchPercent: { percent: 45 },
    daysAgo: { count: 1234 },
    scansCount: { count: 1234 },
    bricksCount: { count: 1234 },
    partsCount: { count: 1234 },
    moreToReveal: { count: 1234 },
    photosCount: { count: 1234 },
    resultsCount: { count: 1234 },
    pocketsAndBricksCount: { pockets: 3, bricks: 1234 },
    kindInGroup: { group: 'bricks', kind: 'slopes' },
  }

  it.each(loaded)('puts every value into its messages: $code', ({ messages }) => {
    for (const [name, messageValues] of Object.entries(values)) {
      const message = (messages[name as keyof Messages] as (values: unknown) => string)(messageValues)
      const withoutSeparators = message.replace(/(?<=\d)\D(?=\d{3})/g, '')
      for (const value of Object.values(messageValues))
        expect(withoutSeparators, name).toContain(String(value))
    }
  })
})

it.each<[LanguageCode, keyof Pick<Messages, 'scansCount' | 'bricksCount' | 'partsScannedCaption'>, string[]]>(
  [
    ['en', 'bricksCount', ['0 bricks', '1 brick', '2 bricks', '5 bricks', '11 bricks', '21 bricks']],
    ['de', 'scansCount', ['0 Scans', '1 Scan', '2 Scans', '5 Scans', '11 Scans', '21 Scans']],
    [
      'es',
      'scansCount',
      ['0 escaneos', '1 escaneo', '2 escaneos', '5 escaneos', '11 escaneos', '21 escaneos'],
    ],
    ['fr', 'bricksCount', ['0 brique', '1 brique', '2 briques', '5 briques', '11 briques', '21 briques']],
    ['ru', 'scansCount', ['0 сканов', '1 скан', '2 скана', '5 сканов', '11 сканов', '21 скан']],
    [
      'ru',
      'partsScannedCaption',
      [
        'деталей найдено',
        'деталь найдена',
        'детали найдены',
        'деталей найдено',
        'деталей найдено',
        'деталь найдена',
      ],
    ],
    ['zh', 'bricksCount', ['0 块积木', '1 块积木', '2 块积木', '5 块积木', '11 块积木', '21 块积木']],
  ],
)('counts 0, 1, 2, 5, 11, 21 in %s: %s', async (code, name, forms) => {
  await switchLanguage(code)
  expect([0, 1, 2, 5, 11, 21].map((count) => getText()(name, { count }))).toEqual(forms)
})

it.each<[LanguageCode, string, string]>([
  ['fr', 'États-Unis', 'E'],
  ['ru', 'Япония', 'Я'],
  ['zh', '阿富汗', 'A'],
  ['zh', '俄罗斯', 'E'],
  ['zh', '西班牙', 'X'],
  ['zh', '中国', 'Z'],
])('finds the initial of a name, in %s: %s under %s', (language, name, letter) => {
  expect(initialOf(name, language)).toBe(letter)
})

it('shows the last chosen language, even if another one finishes loading later', async () => {
  await Promise.all([switchLanguage('de'), switchLanguage('fr'), switchLanguage('ru')])
  expect(getText()('Next')).toBe('Далее')
  expect(getText()('pocketsAndBricksCount', { pockets: 2, bricks: 5 })).toBe('2 кармашка, 5 деталей')
})

it.each([
  ['为扫描中的零件设置形状和颜色', '为扫描中的|零件|设置|形状和颜色'],
  ['或把它们重搭成全新作品', '或把它们|重搭成|全新作品'],
  ['这些积木一个一个地都扫描完成', '这些积木|一个一个地|都扫描完成'],
  ['零件零件零件，零件零件零件', '零件零件零件，零件零件零件'],
  ['Stavlin 零件零件', 'Stavlin 零件零件'],
])('lets a line end within a long Chinese clause, but only after a word: %s', (text, expected) => {
  expect(withWordBreaks(text).replaceAll('\u200b', '|')).toBe(expected)
})
