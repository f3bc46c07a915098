// Adds a text in all languages: npm run text -- "English" "German" "Spanish" "French" "Russian" "Chinese"
import { readFileSync, writeFileSync } from 'node:fs'

const languages = ['de', 'es', 'fr', 'ru', 'zh']
const [english, ...translations] = process.argv.slice(2)

if (!english || translations.length !== languages.length || translations.some((text) => !text)) {
  console.error('Usage: npm run text -- "English" "German" "Spanish" "French" "Russian" "Chinese"')
  process.exit(1)
}

// In French, a space separates these characters from the text. No-break spaces keep both on the same line.
const addFrenchSpaces = (text) =>
  text.replace(/ (?=[!?;])/g, '\u202f').replace(/ (?=[:»])|(?<=«) /g, '\u00a0')

for (const [index, language] of languages.entries()) {
  const file = new URL(`../src/l10n/texts/${language}.json`, import.meta.url)
  const texts = {
    ...JSON.parse(readFileSync(file, 'utf8')),
    [english]: language === 'fr' ? addFrenchSpaces(translations[index]) : translations[index],
  }
  // Sorted, because texts that two branches append at the end of the file would conflict.
  const sorted = Object.fromEntries(
    Object.entries(texts).sort(([firstKey], [secondKey]) => (firstKey < secondKey ? -1 : 1)),
  )
  writeFileSync(file, `${JSON.stringify(sorted, null, 2)}\n`)
}
