import { expect, it, vi } from 'vitest'
import { attachZoomGestures } from './attach-zoom-gestures'

it('keeps an enlarged photo on the screen when the phone is turned, and starts at the normal size after a return', () => {
  vi.stubGlobal('window', new EventTarget())
  vi.stubGlobal('matchMedia', () => ({ matches: false }))
  const frame = new EventTarget() as HTMLElement
  const content = {
    style: { transform: '' },
    offsetWidth: 300,
    offsetHeight: 300,
    getBoundingClientRect: () => ({ left: 0, top: 0 }),
  }
  const onZoom = vi.fn()
  const attach = () =>
    attachZoomGestures({ frame, content: content as HTMLElement, isPanDisabled: () => false, onZoom })

  const detach = attach()
  frame.dispatchEvent(Object.assign(new Event('dblclick'), { clientX: 300, clientY: 300 }))
  expect(content.style.transform).toBe('translate(-450px, -450px) scale(2.5)')
  content.offsetWidth = content.offsetHeight = 100
  window.dispatchEvent(new Event('resize'))
  expect(content.style.transform).toBe('translate(-150px, -150px) scale(2.5)')
  detach()
  attach()
  expect(content.style.transform).toBe('')
  expect(onZoom).toHaveBeenLastCalledWith(1)
  vi.unstubAllGlobals()
})
