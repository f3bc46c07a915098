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
  const indicator = useRef<HTMLSpanElement>(null)

  useLayoutEffect(() => positionIndicator(list.current, indicator.current))
  useEffect(() => {
    const observer = new ResizeObserver(() => positionIndicator(list.current, indicator.current))
    // Each tab too: a font that comes late makes one wider without the row.
    for (const tab of list.current?.querySelectorAll('[role=tab]') ?? []) observer.observe(tab)
    return () => observer.disconnect()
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
      <span ref={indicator} className={styles.indicator} />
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

function positionIndicator(list: HTMLElement | null, indicator: HTMLElement | null): void {
  const tab = list?.querySelector<HTMLElement>('[aria-selected=true]')
  if (!tab || !indicator) return
  indicator.style.width = `${tab.offsetWidth}px`
  indicator.style.translate = `${tab.offsetLeft}px`
}
