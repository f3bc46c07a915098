/** In m/s²; y runs along the long edge of a phone that is held upright. */
export interface AccelerometerReading {
  readonly x: number
  readonly y: number
  readonly z: number
}

/** Some phones must be asked, and only while the user taps. */
type PermissionRequester = { requestPermission?: () => Promise<PermissionState> }

/** To be called in the handler of a tap. */
export async function requestMotionSensorPermission(): Promise<void> {
  if (!('DeviceMotionEvent' in globalThis)) return
  await (DeviceMotionEvent as PermissionRequester).requestPermission?.().catch(() => {})
}

/** Calls for every reading, some 60 times a second; never where there is no sensor. Gives the function that ends it. */
export function onAccelerometerReading(listener: (reading: AccelerometerReading) => void): () => void {
  const handleMotion = ({ accelerationIncludingGravity: acceleration }: DeviceMotionEvent) => {
    if (acceleration?.x == null || acceleration.y == null || acceleration.z == null) return
    listener({ x: acceleration.x, y: acceleration.y, z: acceleration.z })
  }
  addEventListener('devicemotion', handleMotion)
  return () => removeEventListener('devicemotion', handleMotion)
}
