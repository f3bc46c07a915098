import { useEffect, useState } from 'react'

/**
 * Counts the waits that have passed: `useTimedSteps([300, 400])` gives 0, after 300 ms 1, and 400 ms later 2.
 * For reveals in stages and for what should only show when something takes long. Give the list a constant length.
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
