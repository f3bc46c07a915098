import { type RefObject, useEffect, useRef } from 'react'
import { smoothScrollTo } from '../scroll/smooth-scroll-to'

/** Moves what is chosen to the row's middle. It scrolls the row alone: the page keeps its place. */
export function useCentredSelection(row: RefObject<HTMLElement | null>, chosen: string | null): void {
  const centred = useRef<string | null>(undefined)
  // What is chosen may come later than the choice, so every drawing looks for it.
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
