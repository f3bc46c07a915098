import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { isEqual } from './is-equal'
import type { OptimisticToggles } from './optimistic-toggles'
import type { StateHolder } from './state-holder'

/** Re-renders when the chosen part of the state changes: `useStateOf(scanner, ({ status }) => status)`. */
export function useStateOf<State extends object, Part = State>(
  holder: StateHolder<State>,
  select: (state: State) => Part = (state) => state as unknown as Part,
): Part {
  const last = useRef<{ part: Part } | null>(null)
  return useSyncExternalStore(holder.subscribe, () => {
    const part = select(holder.state)
    // An equal part keeps its identity, so `choose` may create new arrays and objects.
    if (!last.current || !isEqual(last.current.part, part)) last.current = { part }
    return last.current.part
  })
}

/** Whether an object is liked, followed or saved. `sent`: the value in the response with the object. */
export function useOptimisticToggle(toggles: OptimisticToggles, id: string, fallback: boolean): boolean {
  return useStateOf(toggles, ({ values }) => values[id] ?? fallback)
}

/** Creates a state holder for a view that is never hidden, such as a sheet. Pages use their route. */
export function useHolder<Holder extends { close(): void }>(create: () => Holder): Holder {
  const [holder] = useState(create)
  useEffect(() => () => holder.close(), [holder])
  return holder
}
