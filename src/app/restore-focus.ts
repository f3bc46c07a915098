/** What the user has reached last. Their focus alone doesn't tell: on iPhones no button gets it. */
let lastControl: Element | null = null
/** Where they were last in each of these. */
const lastControlByScope = new WeakMap<Element, Element>()
const focusScopes = 'main > section, [aria-modal]'
/** It has the focus as a whole until its title comes. */
let focusedScope: Element | undefined

/**
 * Whoever can't see that something has gone with its page or its step hears what stands there now: where they were
 * before, or the title.
 */
export function restoreLostFocus(): void {
  const rememberControl = ({ target }: Event) => {
    focusedScope = undefined
    const control = (target as Element).closest('a, button, input, select, textarea, [tabindex]')
    if (!control) return
    lastControl = control
    lastControlByScope.set(control.parentElement!.closest(focusScopes) ?? document.body, control)
  }
  document.addEventListener('focusin', rememberControl)
  document.addEventListener('click', rememberControl, true)

  let frame = 0
  const checkFocus = () => {
    frame = 0
    const { activeElement, body } = document
    const focused = activeElement === body ? lastControl : activeElement
    if (focused && (focused === focusedScope || !isReachable(focused))) restoreFocus()
  }
  const observer = new MutationObserver(() => (frame ||= requestAnimationFrame(checkFocus)))
  observer.observe(document.body, { subtree: true, childList: true, attributes: true })
}

function restoreFocus(): void {
  const scope = [...document.querySelectorAll(focusScopes)].findLast(isReachable) ?? document.body
  const previousControl = lastControlByScope.get(scope)
  // What is sorted elsewhere is drawn anew there.
  const name = previousControl?.getAttribute('name')
  const replacement = name && scope.querySelector(`[name="${CSS.escape(name)}"]`)
  const title = [...scope.querySelectorAll<HTMLElement>('h1, h2')].find(isReachable)
  const button = title?.closest('button')
  // Else it takes no focus.
  if (title && !button) title.tabIndex = -1
  for (const candidate of [previousControl, replacement, button ?? title, scope]) {
    if (!(candidate instanceof HTMLElement && isReachable(candidate))) continue
    candidate.focus({ preventScroll: true })
    focusedScope = candidate === scope ? scope : undefined
    if (document.activeElement === candidate) return
  }
}

function isReachable(element: Element): boolean {
  return (
    element.checkVisibility({ visibilityProperty: true }) && !element.closest('[inert], [aria-hidden=true]')
  )
}
