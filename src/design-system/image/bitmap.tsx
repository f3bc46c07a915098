import { type ComponentProps, useLayoutEffect, useRef } from 'react'

/** Draws a picture that was made on the phone. It belongs to whoever gives it. */
export function Bitmap({ picture, ...props }: { picture: ImageBitmap } & ComponentProps<'canvas'>) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    canvas.current?.getContext('2d')?.drawImage(picture, 0, 0)
  }, [picture])
  return <canvas {...props} ref={canvas} width={picture.width} height={picture.height} />
}
