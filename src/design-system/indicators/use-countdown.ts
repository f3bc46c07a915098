import { useEffect, useEffectEvent, useRef, useState } from 'react'

/**
 * Returns the remaining seconds and calls `onDone` once at the end. Restarts when `seconds` changes. Uses the
 * system clock, so the countdown continues while the tab is hidden.
 */
export function useCountdown(seconds: number, onDone: () => void): number {
  const [countdown, setCountdown] = useState({ seconds, secondsLeft: seconds })
  const run = useRef<{ seconds: number; endTime: number }>(null)
  const finish = useEffectEvent(onDone)

  useEffect(() => {
    if (run.current?.seconds !== seconds) run.current = { seconds, endTime: Date.now() + seconds * 1000 }
    const { endTime } = run.current
    if (endTime === 0) return
    const timer = setInterval(() => {
      const secondsLeft = Math.max(0, Math.ceil((endTime - Date.now()) / 1000))
      setCountdown({ seconds, secondsLeft })
      if (secondsLeft > 0) return
      clearInterval(timer)
      run.current = { seconds, endTime: 0 }
      finish()
    }, 200)
    return () => clearInterval(timer)
  }, [seconds])

  return countdown.seconds === seconds ? countdown.secondsLeft : seconds
}
