import { type ComponentProps, useEffect, useState } from 'react'
import { Cell } from './cell'

/** Gives the user enough time to notice the question. */
const enableDelayMs = 800

/**
 * Button that confirms a destructive action. It is disabled for a moment, so that the double tap or key press
 * that opened the question can't confirm it as well.
 */
export function DestructiveCell(props: ComponentProps<typeof Cell>) {
  const [isEnabled, setEnabled] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setEnabled(true), enableDelayMs)
    return () => clearTimeout(timer)
  }, [])
  return <Cell {...props} disabled={!isEnabled} />
}
