/** Positions of the rows of a list, in pixels from its top. */
export interface RowLayout {
  readonly keys: readonly string[]
  readonly heights: readonly number[]
  readonly tops: readonly number[]
  /** Height of the whole list. */
  readonly height: number
}

export interface VisibleRange {
  readonly from: number
  readonly to: number
}

export function layoutRows(
  keys: readonly string[],
  heightOf: (key: string, index: number) => number,
  gap: number,
): RowLayout {
  let end = 0
  const heights = keys.map(heightOf)
  const tops = heights.map((height) => {
    const top = end
    end += height + gap
    return top
  })
  return { keys, heights, tops, height: Math.max(0, end - gap) }
}

/**
 * Returns the indexes of the first and last visible row. A gap belongs to the row above it. Outside the list,
 * the nearest row is returned.
 */
export function visibleRows(
  { tops }: RowLayout,
  { from, to }: VisibleRange,
): readonly [first: number, last: number] {
  return [rowAt(tops, from), rowAt(tops, to)]
}

function rowAt(tops: readonly number[], position: number): number {
  let [first, last] = [0, tops.length - 1]
  while (first < last) {
    const middle = Math.ceil((first + last) / 2)
    if (tops[middle]! <= position) first = middle
    else last = middle - 1
  }
  return first
}

/**
 * Returns by how many pixels to scroll, so that the visible rows keep their position when rows above them are
 * added, removed or resized. If visible rows would move by different distances, the smallest one counts. At
 * the top of the list the result is 0, so that new rows become visible there.
 */
export function scrollCorrection(before: RowLayout, after: RowLayout, visible: VisibleRange): number {
  if (visible.from <= 0 || before.keys.length === 0) return 0
  const [first, last] = visibleRows(before, visible)
  const shifts = before.keys.slice(first, last + 1).flatMap((key, offset) => {
    const index = first + offset
    const newIndex = after.keys[index] === key ? index : after.keys.indexOf(key)
    return newIndex < 0 ? [] : [after.tops[newIndex]! - before.tops[index]!]
  })
  return shifts.reduce(
    (smallest, shift) => (Math.abs(shift) < Math.abs(smallest) ? shift : smallest),
    shifts[0] ?? 0,
  )
}
