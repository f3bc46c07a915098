import { type RefObject, useEffect, useRef } from 'react'
import { smoothScrollTo } from '../scroll/smooth-scroll-to'

/** Scrolls a row horizontally so that the selected tab is centred. */
export function useCentredSelection(row: RefObject<HTMLElement | null>, chosen: string | null): void {
  const centred = useRef<string | null>(undefined)
  // Runs after every render, because the selected tab may be rendered later than `chosen` changes.
  useEffect(() => {
    if (centred.current === chosen) return
    const tab = row.current?.querySelector<HTMLElement>('[aria-pressed=true], [aria-selected=true]')
    if (!row.current || !tab) return
    const left = tab.offsetLeft - (row.current.clientWidth - tab.offsetWidth) / 2
    if (centred.current === undefined) row.current.scrollTo({ left, behavior: 'instant' })
    else smoothScrollTo(row.current, { left })
    centred.current = chosen
  })
}
