import { type ComponentProps, useLayoutEffect, useRef } from 'react'

/** Shows an `ImageBitmap`. The caller has to close it. */
export function Bitmap({ picture, ...props }: { picture: ImageBitmap } & ComponentProps<'canvas'>) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    canvas.current?.getContext('2d')?.drawImage(picture, 0, 0)
  }, [picture])
  return <canvas {...props} ref={canvas} width={picture.width} height={picture.height} />
}
