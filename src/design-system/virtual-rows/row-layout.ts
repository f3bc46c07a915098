/** Where the rows of a list lie, counted from its top. */
export interface RowLayout {
  readonly keys: readonly string[]
  readonly heights: readonly number[]
  readonly tops: readonly number[]
  /** Of the whole list. */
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

/** The first and the last row that can be seen. A gap belongs to the row above it; beyond the ends lie the end rows. */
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
 * How far a list must be scrolled on, so that what is seen stays where it is while rows above it come, go or change
 * their height. Rows that change among the seen ones move as few of them as can be; the list's beginning never moves.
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
