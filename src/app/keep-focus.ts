/** What the user has reached last. Their focus alone doesn't tell: on iPhones no button gets it. */
let reached: Element | null = null
/** Where they were last in each of these. */
const left = new WeakMap<Element, Element>()
const places = 'main > section, [aria-modal]'
/** It has the focus as a whole until its title comes. */
let untitled: Element | undefined

/**
 * Whoever can't see that something has gone with its page or its step hears what stands there now: where they were
 * before, or the title.
 */
export function keepFocus(): void {
  const follow = ({ target }: Event) => {
    untitled = undefined
    const now = (target as Element).closest('a, button, input, select, textarea, [tabindex]')
    if (!now) return
    reached = now
    left.set(now.parentElement!.closest(places) ?? document.body, now)
  }
  document.addEventListener('focusin', follow)
  document.addEventListener('click', follow, true)

  let frame = 0
  const look = () => {
    frame = 0
    const { activeElement, body } = document
    const now = activeElement === body ? reached : activeElement
    if (now && (now === untitled || !isThere(now))) moveOn()
  }
  const changes = new MutationObserver(() => (frame ||= requestAnimationFrame(look)))
  changes.observe(document.body, { subtree: true, childList: true, attributes: true })
}

function moveOn(): void {
  const place = [...document.querySelectorAll(places)].findLast(isThere) ?? document.body
  const last = left.get(place)
  // What is sorted elsewhere is drawn anew there.
  const name = last?.getAttribute('name')
  const again = name && place.querySelector(`[name="${CSS.escape(name)}"]`)
  const title = [...place.querySelectorAll<HTMLElement>('h1, h2')].find(isThere)
  const button = title?.closest('button')
  // Else it takes no focus.
  if (title && !button) title.tabIndex = -1
  for (const next of [last, again, button ?? title, place]) {
    if (!(next instanceof HTMLElement && isThere(next))) continue
    next.focus({ preventScroll: true })
    untitled = next === place ? place : undefined
    if (document.activeElement === next) return
  }
}

function isThere(element: Element): boolean {
  return (
    element.checkVisibility({ visibilityProperty: true }) && !element.closest('[inert], [aria-hidden=true]')
  )
}
