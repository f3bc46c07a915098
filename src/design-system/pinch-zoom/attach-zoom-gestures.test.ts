import { expect, it, vi } from 'vitest'
import { attachZoomGestures } from './attach-zoom-gestures'

it('starts at the normal size when the user returns to an enlarged photo', () => {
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
  frame.dispatchEvent(Object.assign(new Event('dblclick'), { clientX: 150, clientY: 150 }))
  expect(content.style.transform).toContain('scale(2.5)')
  detach()
  attach()
  expect(content.style.transform).toBe('')
  expect(onZoom).toHaveBeenLastCalledWith(1)
  vi.unstubAllGlobals()
})
