const left = new WeakMap<HTMLElement, Element>()

/** A new page is read from its beginning; back on the old one, the focus is where it was. */
export function moveFocus(from: HTMLElement, to: HTMLElement, forward: boolean): void {
  const { activeElement } = document
  // A page that waits to be typed into has it already.
  if (forward && to.contains(activeElement)) return
  if (forward && activeElement && from.contains(activeElement)) left.set(from, activeElement)
  const last = left.get(to)
  const target = !forward && last instanceof HTMLElement && last.isConnected ? last : to
  if (target === to) focusStart(to)
  else (target as HTMLElement).focus({ preventScroll: true })
}

/** On the title of what has come: a whole page with the focus would be read out in one breath. */
function focusStart(place: HTMLElement): void {
  const title = [...place.querySelectorAll<HTMLElement>('h1, h2')].find(
    (heading) => heading.checkVisibility() && !heading.closest('[inert], button'),
  )
  if (title) title.tabIndex = -1
  ;(title ?? place).focus({ preventScroll: true })
}

/** What was pressed has gone with its page or step: whoever can't see that hears what stands there now. */
export function keepFocus(): void {
  document.addEventListener('click', ({ target }) =>
    setTimeout(() => {
      if (document.activeElement !== document.body || !(target instanceof HTMLElement)) return
      if (target.isConnected && target.checkVisibility() && !target.closest('[inert]')) return
      const places = [
        ...document.querySelectorAll<HTMLElement>('main > section, [data-testid=firstRun], [aria-modal]'),
      ]
      const place = places.findLast((one) => one.checkVisibility() && !one.closest('[inert]'))
      if (place) focusStart(place)
    }, 400),
  )
}
