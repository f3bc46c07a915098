import { useLayoutEffect, useRef } from 'react'
import { Flag, Icon, openSheet, Pressable } from '../../../design-system'
import { countryName, initialOf, getText, useLanguage } from '../../../l10n'
import { countryCodes } from './countries'
import styles from './country-sheet.module.css'

export function openCountrySheet(chosen: string): Promise<string | undefined> {
  return openSheet<string>((close) => <Countries chosen={chosen.toUpperCase()} onChoose={close} />, {
    label: getText()('Country'),
    isFullHeight: true,
  })
}

interface CountriesProps {
  chosen: string
  onChoose: (code: string) => void
}

function Countries({ chosen, onChoose }: CountriesProps) {
  const language = useLanguage()
  const list = useRef<HTMLUListElement>(null)
  const countries = countryCodes
    .map((code) => ({ code, name: countryName(code, language) }))
    .sort((a, b) => a.name.localeCompare(b.name, language))
  const letterOf = (index: number) => countries[index] && initialOf(countries[index].name, language)
  const letters = [...new Set(countries.map((_, index) => letterOf(index)))]
  const scrollTo = (selector: string, block: ScrollLogicalPosition) =>
    list.current?.querySelector(selector)?.scrollIntoView({ block })

  // Scrolls the chosen country to the middle of the list.
  useLayoutEffect(
    () => void list.current?.querySelector('[aria-pressed=true]')?.scrollIntoView({ block: 'center' }),
    [],
  )

  return (
    <div className={styles.countries}>
      <ul ref={list} className={styles.list}>
        {countries.map(({ code, name }, index) => {
          const isFirst = letterOf(index) !== letterOf(index - 1)
          return (
            <li key={code} data-letter={isFirst ? letterOf(index) : undefined}>
              <Pressable
                className={styles.country}
                aria-pressed={code === chosen}
                onClick={() => onChoose(code)}
              >
                <span className={styles.letter}>{isFirst && letterOf(index)}</span>
                <Flag code={code} size={20} />
                <span className={styles.name}>{name}</span>
                {code === chosen && (
                  <span className={styles.checkmark}>
                    <Icon name="checkmark-s" />
                  </span>
                )}
              </Pressable>
            </li>
          )
        })}
      </ul>
      <nav className={styles.index} aria-hidden>
        {letters.map((letter) => (
          <button
            key={letter}
            type="button"
            tabIndex={-1}
            onClick={() => scrollTo(`[data-letter="${letter}"]`, 'start')}
          >
            {letter}
          </button>
        ))}
      </nav>
    </div>
  )
}
