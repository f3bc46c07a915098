/**
 * The last control that the user has focused or tapped. On iPhones, a tapped button doesn't get the focus.
 */
let lastControl: Element | null = null
/** The last control that the user has focused or tapped in each page or dialog. */
const lastControlByScope = new WeakMap<Element, Element>()
const focusScopes = 'main > section, [aria-modal]'
/** Page or dialog that has received the focus itself, because its title has not been rendered yet. */
let focusedScope: Element | undefined

/**
 * When the focused element disappears, for example with its page, moves the focus to the control that was
 * last used on the visible page, or to that page's title. Otherwise, screen readers would not announce the
 * change.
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
  // When a list is sorted again, it may render a new element for this control. The new element has the same
  // name.
  const name = previousControl?.getAttribute('name')
  const replacement = name && scope.querySelector(`[name="${CSS.escape(name)}"]`)
  const title = [...scope.querySelectorAll<HTMLElement>('h1, h2')].find(isReachable)
  const button = title?.closest('button')
  // Makes the title focusable.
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
