import { useEffect, useLayoutEffect, useRef, type ChangeEvent } from 'react'
import { useText } from '../../l10n'
import { IconButton } from '../buttons/icon-button'
import { Icon } from '../icon/icon'
import styles from './search-field.module.css'
import { withTimesSigns } from './times-signs'

/** Delay after the last keystroke before `onSearch` is called. */
const debounceMs = 500

interface SearchFieldProps {
  value: string
  /** Called after every keystroke. */
  onChange: (text: string) => void
  /** Called when the user stops typing, and immediately when the field is cleared or submitted. */
  onSearch?: (text: string) => void
  placeholder: string
  /** Replaces the x in sizes such as 2x4 by ×, as in the names of parts. */
  forParts?: boolean
  /** Shows an animated line at the bottom edge. */
  isSearching?: boolean
  /** `grey` is for white pages. */
  background?: 'white' | 'grey'
  focusOnMount?: boolean
}

export function SearchField({
  value,
  onChange,
  onSearch,
  placeholder,
  forParts,
  isSearching,
  background = 'white',
  focusOnMount,
}: SearchFieldProps) {
  const t = useText()
  const input = useRef<HTMLInputElement>(null)
  // Keeps running while the page is hidden: the text is still there when the user returns, and needs results.
  const searchTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useLayoutEffect(() => {
    if (focusOnMount) input.current?.focus()
  }, [focusOnMount])

  // Hides the keyboard when the user scrolls through the results.
  useEffect(() => {
    const hideKeyboard = ({ target }: TouchEvent) => {
      if (target !== input.current && document.activeElement === input.current) input.current?.blur()
    }
    document.addEventListener('touchmove', hideKeyboard, { passive: true })
    return () => document.removeEventListener('touchmove', hideKeyboard)
  }, [])

  const search = (text: string, delayMs: number) => {
    clearTimeout(searchTimer.current)
    if (delayMs) searchTimer.current = setTimeout(() => onSearch?.(text), delayMs)
    else onSearch?.(text)
  }

  const handleChange = ({ currentTarget: field }: ChangeEvent<HTMLInputElement>) => {
    const text = forParts ? withTimesSigns(field.value) : field.value
    if (text !== field.value) {
      const cursor = field.selectionStart
      field.value = text
      field.setSelectionRange(cursor, cursor)
    }
    onChange(text)
    search(text, text ? debounceMs : 0)
  }

  return (
    <search>
      <form
        className={`${styles.field} ${styles[background]}`}
        data-empty={!value || undefined}
        onSubmit={(event) => {
          event.preventDefault()
          search(value, 0)
          input.current?.blur()
        }}
      >
        <span className={styles.placeholder} aria-hidden>
          <Icon name="search-m" />
          <span className={styles.placeholderText}>{placeholder}</span>
        </span>
        <input
          ref={input}
          type="search"
          enterKeyHint="search"
          autoComplete="off"
          aria-label={placeholder}
          className={styles.input}
          value={value}
          onChange={handleChange}
        />
        {value && (
          <IconButton
            icon="clear-pom"
            label={t('Clear')}
            className={styles.clear}
            // Keeps the focus in the field, so that the keyboard stays open.
            onPointerDown={(event) => event.preventDefault()}
            onClick={() => {
              onChange('')
              search('', 0)
              input.current?.focus()
            }}
          />
        )}
        {isSearching && <span className={styles.progressLine} />}
      </form>
    </search>
  )
}
