const left = new WeakMap<HTMLElement, Element>()

/** A new page is read from its beginning; back on the old one, the focus is where it was. */
export function moveFocus(from: HTMLElement, to: HTMLElement, forward: boolean): void {
  const { activeElement } = document
  // A page that waits to be typed into has it already.
  if (forward && to.contains(activeElement)) return
  if (forward && activeElement && from.contains(activeElement)) left.set(from, activeElement)
  const last = left.get(to)
  const target = !forward && last instanceof HTMLElement && last.isConnected ? last : to
  target.focus({ preventScroll: true })
}
