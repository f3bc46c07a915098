/** Returns the nearest ancestor that scrolls vertically, or else the page itself. */
export function findScrollParent(element: Element | null): HTMLElement | null {
  for (let parent = element?.parentElement; parent; parent = parent.parentElement)
    if (/auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent
  return document.scrollingElement as HTMLElement | null
}
