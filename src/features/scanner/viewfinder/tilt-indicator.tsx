import { type CSSProperties, useEffect, useState } from 'react'
import { onAccelerometerReading } from '../../../platform/motion-sensor'
import styles from './tilt-indicator.module.css'

/** Readings are averaged, because a hand always trembles a little. */
const readingsPerAverage = 4
/** Largest tilt that still counts as level, as a fraction of 90°. */
const maxLevelTilt = 0.39
/** How long the phone must be level before the indicator flashes and disappears. */
const steadyDelayMs = 1000
const flashDurationMs = 500

/**
 * - `hidden`: the phone is level, or has not been level since the scanner opened
 * - `tilted`: the dot shows how far the phone is tilted
 * - `levelled`: the phone is level again, and the indicator flashes
 */
type IndicatorState = 'hidden' | 'tilted' | 'levelled'

/** A spirit level at the edge of the viewfinder, visible only while the phone is tilted. */
export function TiltIndicator() {
  const [state, setState] = useState<IndicatorState>('hidden')
  const [tilt, setTilt] = useState(0)

  useEffect(() => {
    let sum = 0
    let count = 0
    let wasLevel: boolean | undefined
    let timer: ReturnType<typeof setTimeout> | undefined

    const updateTilt = (value: number) => {
      const isLevel = Math.abs(value) < maxLevelTilt
      setTilt(value)
      if (isLevel === wasLevel || (wasLevel === undefined && !isLevel)) return
      const isFirst = wasLevel === undefined
      wasLevel = isLevel
      clearTimeout(timer)
      if (!isLevel) return setState('tilted')
      if (isFirst) return
      timer = setTimeout(() => {
        setState('levelled')
        timer = setTimeout(() => setState('hidden'), flashDurationMs)
      }, steadyDelayMs)
    }
    const unsubscribe = onAccelerometerReading(({ y }) => {
      sum += Math.asin(Math.min(Math.max(y / 10, -1), 1)) / (Math.PI / 2)
      if (++count < readingsPerAverage) return
      updateTilt(sum / readingsPerAverage)
      sum = count = 0
    })
    return () => {
      unsubscribe()
      clearTimeout(timer)
    }
  }, [])

  return (
    <div className={styles.track} data-state={state} style={{ '--tilt': tilt } as CSSProperties}>
      <div className={styles.zone} />
      <div className={styles.dot} />
    </div>
  )
}
