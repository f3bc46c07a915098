import { isIos } from './device'

/**
 * Acceleration in m/s², including gravity. The y axis runs along the long edge of the phone, and `y` is
 * positive while the phone stands upright.
 */
export interface AccelerometerReading {
  readonly x: number
  readonly y: number
  readonly z: number
}

/** iPhones require the user's permission. Browsers without `requestPermission` need none. */
type PermissionRequester = { requestPermission?: () => Promise<PermissionState> }

/** Call this in the handler of a tap. Otherwise, iPhones refuse the permission. */
export async function requestMotionSensorPermission(): Promise<void> {
  if (!('DeviceMotionEvent' in globalThis)) return
  await (DeviceMotionEvent as PermissionRequester).requestPermission?.().catch(() => {})
}

/**
 * Calls `listener` about 60 times a second, or never if the device has no sensor. Returns the unsubscribe
 * function.
 */
export function onAccelerometerReading(listener: (reading: AccelerometerReading) => void): () => void {
  // iPhones and iPads report the opposite sign.
  const sign = isIos() ? -1 : 1
  const handleMotion = ({ accelerationIncludingGravity: acceleration }: DeviceMotionEvent) => {
    if (acceleration?.x == null || acceleration.y == null || acceleration.z == null) return
    listener({ x: sign * acceleration.x, y: sign * acceleration.y, z: sign * acceleration.z })
  }
  addEventListener('devicemotion', handleMotion)
  return () => removeEventListener('devicemotion', handleMotion)
}
