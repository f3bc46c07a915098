import type { Translate } from '../../../l10n'

const families = [
  'Reds',
  'Oranges',
  'Yellows',
  'Blues',
  'Greens',
  'Turquoises',
  'Browns',
  'Purples',
  'Pinks',
  'Blacks',
  'Grays',
  'Whites',
] as const

/** Twelve families have names of their own; any other is called as the server calls it. */
export function colourName(name: string, t: Translate): string {
  const family = families.find((known) => known === name)
  return family ? t(family) : name
}
