import { type CSSProperties, useEffect, useState } from 'react'
import { onAccelerometerReading } from '../../../platform/motion-sensor'
import styles from './tilt-indicator.module.css'

/** Readings are averaged, or the dot would tremble with the hand. */
const readings = 4
/** Of a right angle. */
const maxLevelTilt = 0.39
/** In milliseconds, until level counts as held. */
const steadyMs = 1000
const flashMs = 500

/**
 * - `hidden`: until the phone was held level for the first time, and whenever it is
 * - `tilted`: the dot shows how far off it is
 * - `found`: level again, which is worth a flash
 */
type Look = 'hidden' | 'tilted' | 'found'

/** A spirit level at the edge of the viewfinder. It only comes when it is needed. */
export function TiltIndicator() {
  const [look, setLook] = useState<Look>('hidden')
  const [tilt, setTilt] = useState(0)

  useEffect(() => {
    let sum = 0
    let count = 0
    let wasLevel: boolean | undefined
    let timer: ReturnType<typeof setTimeout> | undefined

    const measured = (value: number) => {
      const isLevel = Math.abs(value) < maxLevelTilt
      setTilt(value)
      if (isLevel === wasLevel || (wasLevel === undefined && !isLevel)) return
      const isFirst = wasLevel === undefined
      wasLevel = isLevel
      clearTimeout(timer)
      if (!isLevel) return setLook('tilted')
      if (isFirst) return
      timer = setTimeout(() => {
        setLook('found')
        timer = setTimeout(() => setLook('hidden'), flashMs)
      }, steadyMs)
    }
    const stop = onAccelerometerReading(({ y }) => {
      sum += Math.asin(Math.min(Math.max(y / 10, -1), 1)) / (Math.PI / 2)
      if (++count < readings) return
      measured(sum / readings)
      sum = count = 0
    })
    return () => {
      stop()
      clearTimeout(timer)
    }
  }, [])

  return (
    <div className={styles.track} data-look={look} style={{ '--tilt': tilt } as CSSProperties}>
      <div className={styles.zone} />
      <div className={styles.dot} />
    </div>
  )
}
