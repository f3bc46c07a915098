import type { ComponentProps, PointerEvent } from 'react'
import styles from './pressable.module.css'

/** How long the pressed look outlasts the finger, so that a quick tap is seen too. */
const pressedLingerMs = 20

/**
 * The button that all others are made of. While a finger is on it, it carries `data-pressed`; by itself that
 * darkens it a little. Browsers set `:active` on touch screens about 100 ms late, so the mark is our own.
 */
export function Pressable({ className, onPointerDown, ...props }: ComponentProps<'button'>) {
  return (
    <button
      type="button"
      {...props}
      className={className ? `${styles.pressable} ${className}` : styles.pressable}
      onPointerDown={(event) => {
        markPressed(event)
        onPointerDown?.(event)
      }}
    />
  )
}

function markPressed({ currentTarget: button, button: buttonIndex }: PointerEvent<HTMLButtonElement>): void {
  if (buttonIndex !== 0 || button.disabled) return
  button.dataset.pressed = ''
  const controller = new AbortController()
  const release = () => {
    controller.abort()
    setTimeout(() => delete button.dataset.pressed, pressedLingerMs)
  }
  // A mouse that leaves the button and a finger that starts to scroll take the press back.
  for (const name of ['pointerup', 'pointercancel'])
    window.addEventListener(name, release, { signal: controller.signal })
  button.addEventListener('pointerleave', release, { signal: controller.signal })
}
