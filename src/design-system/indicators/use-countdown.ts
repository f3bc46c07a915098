import { useEffect, useEffectEvent, useRef, useState } from 'react'

/**
 * Gives the whole seconds that are left, and calls `onDone` once at the end. Another length starts anew. It goes by
 * the clock, so it goes on while its tab is hidden.
 */
export function useCountdown(seconds: number, onDone: () => void): number {
  const [now, setNow] = useState({ seconds, left: seconds })
  const run = useRef<{ seconds: number; end: number }>(null)
  const done = useEffectEvent(onDone)

  useEffect(() => {
    if (run.current?.seconds !== seconds) run.current = { seconds, end: Date.now() + seconds * 1000 }
    const { end } = run.current
    if (end === 0) return
    const timer = setInterval(() => {
      const left = Math.max(0, Math.ceil((end - Date.now()) / 1000))
      setNow({ seconds, left })
      if (left > 0) return
      clearInterval(timer)
      run.current = { seconds, end: 0 }
      done()
    }, 200)
    return () => clearInterval(timer)
  }, [seconds])

  return now.seconds === seconds ? now.left : seconds
}
