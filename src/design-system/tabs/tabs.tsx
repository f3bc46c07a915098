import { useEffect, useLayoutEffect, useRef, type KeyboardEvent, type ReactNode } from 'react'
import styles from './tabs.module.css'

interface TabsProps<Name extends string> {
  tabs: readonly {
    name: Name
    title: ReactNode
    testId?: string
    /** Whether the tab has no content. */
    isEmpty?: boolean
  }[]
  chosen: Name
  onChoose: (name: Name) => void
  /** Accessible name of the group. */
  label: string
  /**
   * `pill`: white button on a dark bar, for the main views of a page. `line`: underlined text, for smaller
   * sections.
   */
  variant?: 'pill' | 'line'
}

/** Row of tabs. The indicator slides to the selected tab. */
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
    // Observes each tab, because a font that loads late can change the width of a tab without changing the
    // row.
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
