/** What the user has reached last. Their focus alone doesn't tell: on iPhones no button gets it. */
let lastFocused: Element | null = null
/** Where they were last in each of these. */
const lastFocusedIn = new WeakMap<Element, Element>()
const focusScopes = 'main > section, [aria-modal]'
/** It has the focus as a whole until its title comes. */
let untitled: Element | undefined

/**
 * Whoever can't see that something has gone with its page or its step hears what stands there now: where they were
 * before, or the title.
 */
export function restoreLostFocus(): void {
  const follow = ({ target }: Event) => {
    untitled = undefined
    const now = (target as Element).closest('a, button, input, select, textarea, [tabindex]')
    if (!now) return
    lastFocused = now
    lastFocusedIn.set(now.parentElement!.closest(focusScopes) ?? document.body, now)
  }
  document.addEventListener('focusin', follow)
  document.addEventListener('click', follow, true)

  let frame = 0
  const look = () => {
    frame = 0
    const { activeElement, body } = document
    const now = activeElement === body ? lastFocused : activeElement
    if (now && (now === untitled || !isReachable(now))) focusNext()
  }
  const changes = new MutationObserver(() => (frame ||= requestAnimationFrame(look)))
  changes.observe(document.body, { subtree: true, childList: true, attributes: true })
}

function focusNext(): void {
  const place = [...document.querySelectorAll(focusScopes)].findLast(isReachable) ?? document.body
  const last = lastFocusedIn.get(place)
  // What is sorted elsewhere is drawn anew there.
  const name = last?.getAttribute('name')
  const again = name && place.querySelector(`[name="${CSS.escape(name)}"]`)
  const title = [...place.querySelectorAll<HTMLElement>('h1, h2')].find(isReachable)
  const button = title?.closest('button')
  // Else it takes no focus.
  if (title && !button) title.tabIndex = -1
  for (const next of [last, again, button ?? title, place]) {
    if (!(next instanceof HTMLElement && isReachable(next))) continue
    next.focus({ preventScroll: true })
    untitled = next === place ? place : undefined
    if (document.activeElement === next) return
  }
}

function isReachable(element: Element): boolean {
  return (
    element.checkVisibility({ visibilityProperty: true }) && !element.closest('[inert], [aria-hidden=true]')
  )
}
