import { useEffect, useState } from 'react'

/**
 * Returns how many of the delays have passed: `useTimedSteps([300, 400])` returns 0 at first, 1 after 300 ms, and
 * 2 after another 400 ms. The number of delays must not change.
 */
export function useTimedSteps(delaysMs: readonly number[], isRunning = true): number {
  const [step, setStep] = useState(0)
  const delayMs = delaysMs[step]
  useEffect(() => {
    if (!isRunning || delayMs === undefined) return
    const timer = setTimeout(() => setStep(step + 1), delayMs)
    return () => clearTimeout(timer)
  }, [isRunning, step, delayMs])
  return step
}
