/** This file draws the mascot, a small brick whose studs are its ears, and defines how its parts move. */

export type Pose = 'rest' | 'up' | 'down' | 'scanning' | 'choosing' | 'hidden'
export type Part = keyof typeof partTransforms

/**
 * Time in milliseconds, the values for the part's transform, and optionally the easing up to this keyframe.
 */
type ClipKeyframe = readonly (number | string)[]

export type Clip = { duration: number; from?: Pose; to?: Pose } & { [part in Part]?: readonly ClipKeyframe[] }

/** Easing of an upward throw, slowed down by gravity. `fall` is the reverse. */
export const rise = 'cubic-bezier(.33, .67, .67, 1)'
export const fall = 'cubic-bezier(.33, 0, .67, .33)'

/** Never returns 0, because browsers can't animate from or to a part that has no size. */
const clampScale = (scale: number) => Math.min(Math.max(scale, 0.0001), 1)

/**
 * CSS transform of each part. All values are 0 in the pose `rest`. Parts with a single parameter exist on both
 * sides: if a pose or clip gives them two values, the second one is for the right side.
 */
export const partTransforms = {
  hop: (x: number, y: number) => `translate(${x}px, ${y}px)`,
  body: (lean: number, tall: number, size: number) =>
    `rotate(${lean / 2}deg) skewX(${-lean / 2}deg) ` +
    `scale(${(1 + size) * (1 + tall) ** -0.6}, ${(1 + size) * (1 + tall)})`,
  studs: (up: number) => `translate(0px, ${-up}px)`,
  face: (x: number, y: number) => `translate(${x}px, ${y}px)`,
  eyes: (size: number) => `scale(${1 + size})`,
  look: (x: number, y: number) => `translate(${x}px, ${y}px)`,
  lids: (shut: number) => `scale(1, ${clampScale(shut)})`,
  cheeks: (up: number) => `scale(1, ${clampScale(up)})`,
}

export const poses: Record<Pose, { [part in Part]?: readonly number[] }> = {
  rest: {},
  up: { body: [0, 0.04], studs: [-1.5], face: [0, -3.4], look: [0, -2.8] },
  down: { body: [0, -0.04], studs: [1.5], face: [0, 4], look: [0, 2.8] },
  scanning: {
    body: [-4, -0.02],
    studs: [1, -0.5],
    face: [-0.6, 2],
    eyes: [0.13, -0.2],
    look: [0, 1.8],
    cheeks: [0, 0.28],
  },
  choosing: {
    body: [7, 0],
    studs: [0, 1.5],
    face: [1, -2],
    eyes: [-0.08, 0.06],
    look: [1.9, -1.9],
    cheeks: [0.26, 0],
  },
  hidden: { body: [0, 0, -0.999], studs: [-6], lids: [1] },
}

// The ring keeps a white border around the pupil, in whatever direction the eye looks. When a cheek or lid
// closes the eye, a part of the ring remains visible as a white line.
const eye = (x: number) => `<g transform="translate(${x} -18.5)"><g data-part="eyes">
  <circle r="9.6" fill="#fff"/>
  <g data-part="look"><circle r="5.4"/><circle cx="1.9" cy="-2.1" r="1.7" fill="#fff"/></g>
  <circle r="8.35" fill="none" stroke="#fff" stroke-width="2.5"/>
  <g transform="translate(0 10.4)"><path data-part="cheeks" d="M-10.3 0H10.3V-13.2Q0-21.6-10.3-13.2Z"/></g>
  <g transform="translate(0 -10.4)"><path data-part="lids" d="M-10.3 0H10.3V13.2Q0 21.6-10.3 13.2Z"/></g></g></g>`

const svgContent = `<g transform="translate(28 50)" fill="var(--mascot-colour, var(--ink))"
    stroke="color-mix(in srgb, var(--mascot-colour, var(--ink)), #fff 18%)"><g data-part="hop"><g data-part="body">
  <rect data-part="studs" x="-17.5" y="-43" width="14" height="14" rx="3.5"/>
  <rect data-part="studs" x="3.5" y="-43" width="14" height="14" rx="3.5"/>
  <rect x="-24" y="-37" width="48" height="37" rx="9"/>
  <g data-part="face" stroke="none">${eye(-10.3)}${eye(10.3)}</g></g></g></g>`

export function drawMascot(): SVGSVGElement {
  const element = document.createElementNS('http://www.w3.org/2000/svg', 'svg')
  element.setAttribute('viewBox', '0 0 56 56')
  element.setAttribute('aria-hidden', 'true')
  element.style.display = 'block'
  element.style.overflow = 'visible'
  element.innerHTML = svgContent
  return element
}
