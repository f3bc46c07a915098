import { type ComponentProps, useEffect, useRef } from 'react'
import type { Camera } from '../../platform/camera'

/** Live picture of the camera. */
export function CameraPreview({
  camera,
  ...props
}: { camera: Camera } & Omit<ComponentProps<'video'>, 'ref'>) {
  const video = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    camera.showIn(video.current)
    return () => camera.showIn(null)
  }, [camera])
  return <video {...props} ref={video} muted aria-hidden />
}
