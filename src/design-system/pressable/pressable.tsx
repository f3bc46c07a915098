import type { ComponentProps, PointerEvent } from 'react'
import styles from './pressable.module.css'

/** Keeps the pressed style visible after a quick tap. */
const pressedLingerMs = 20

/**
 * Base of nearly all buttons. Sets `data-pressed` while it is pressed, because touch browsers set `:active`
 * about 100 ms too late.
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
  // The press also ends when a mouse leaves the button or a finger starts to scroll.
  for (const name of ['pointerup', 'pointercancel'])
    window.addEventListener(name, release, { signal: controller.signal })
  button.addEventListener('pointerleave', release, { signal: controller.signal })
}
