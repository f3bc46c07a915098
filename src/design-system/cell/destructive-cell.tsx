import { type ComponentProps, useEffect, useState } from 'react'
import { Cell } from './cell'

/** In milliseconds: somebody has seen what is asked. */
const enableDelayMs = 800

/** The answer after which something is gone. The tap, or the key, that has led to it can't give it too. */
export function DestructiveCell(props: ComponentProps<typeof Cell>) {
  const [isEnabled, setEnabled] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setEnabled(true), enableDelayMs)
    return () => clearTimeout(timer)
  }, [])
  return <Cell {...props} disabled={!isEnabled} />
}
