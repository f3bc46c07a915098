import { useEffect, useLayoutEffect, useRef, type KeyboardEvent, type ReactNode } from 'react'
import styles from './tabs.module.css'

interface TabsProps<Name extends string> {
  tabs: readonly {
    name: Name
    title: ReactNode
    testId?: string
    /** There is nothing behind it. */
    isEmpty?: boolean
  }[]
  chosen: Name
  onChoose: (name: Name) => void
  /** What a screen reader calls the group. */
  label: string
  /** `pill`: a thumb on a dark track, for the ways into a page. `line`: underlined words, for parts of a page. */
  variant?: 'pill' | 'line'
}

/** A few views side by side. The mark slides to the chosen one, also when that changes on its way. */
export function Tabs<Name extends string>({
  tabs,
  chosen,
  onChoose,
  label,
  variant = 'line',
}: TabsProps<Name>) {
  const list = useRef<HTMLDivElement>(null)
  const mark = useRef<HTMLSpanElement>(null)

  useLayoutEffect(() => placeMark(list.current, mark.current))
  useEffect(() => {
    const sizes = new ResizeObserver(() => placeMark(list.current, mark.current))
    // Each tab too: a font that comes late makes one wider without the row.
    for (const tab of list.current?.querySelectorAll('[role=tab]') ?? []) sizes.observe(tab)
    return () => sizes.disconnect()
  }, [])

  const moveByKey = (event: KeyboardEvent) => {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    if (!step) return
    const index = tabs.findIndex((tab) => tab.name === chosen)
    const next = tabs[(index + step + tabs.length) % tabs.length]
    if (!next) return
    onChoose(next.name)
    list.current?.querySelectorAll<HTMLElement>('[role=tab]')[tabs.indexOf(next)]?.focus()
  }

  return (
    <div ref={list} role="tablist" aria-label={label} className={styles[variant]}>
      <span ref={mark} className={styles.mark} />
      {tabs.map(({ name, title, testId, isEmpty }) => (
        <button
          key={name}
          type="button"
          role="tab"
          aria-selected={name === chosen}
          aria-disabled={isEmpty}
          tabIndex={name === chosen ? 0 : -1}
          data-testid={testId}
          className={styles.tab}
          onClick={() => onChoose(name)}
          onKeyDown={moveByKey}
        >
          {title}
        </button>
      ))}
    </div>
  )
}

function placeMark(list: HTMLElement | null, mark: HTMLElement | null): void {
  const tab = list?.querySelector<HTMLElement>('[aria-selected=true]')
  if (!tab || !mark) return
  mark.style.width = `${tab.offsetWidth}px`
  mark.style.translate = `${tab.offsetLeft}px`
}
