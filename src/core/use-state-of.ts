import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { isEqual } from './is-equal'
import type { OptimisticToggles } from './optimistic-toggles'
import type { StateHolder } from './state-holder'

/** Returns part of the state and keeps it up to date: `useStateOf(scanner, ({ status }) => status)`. */
export function useStateOf<State extends object, Part = State>(
  holder: StateHolder<State>,
  select: (state: State) => Part = (state) => state as unknown as Part,
): Part {
  const last = useRef<{ part: Part } | null>(null)
  return useSyncExternalStore(holder.subscribe, () => {
    const part = select(holder.state)
    // An equal part keeps its identity, so `select` may create new objects without causing renders.
    if (!last.current || !isEqual(last.current.part, part)) last.current = { part }
    return last.current.part
  })
}

/**
 * Whether an object is liked, followed or saved. `fallback`: the value that the server sent with the object,
 * used until the user changes it.
 */
export function useOptimisticToggle(toggles: OptimisticToggles, id: string, fallback: boolean): boolean {
  return useStateOf(toggles, ({ values }) => values[id] ?? fallback)
}

/**
 * Creates a state holder that is closed with its view. Only for views that are never hidden, such as sheets,
 * because React also cleans up the effects of hidden views. Pages create their holders in their route.
 */
export function useStateHolder<Holder extends { close(): void }>(create: () => Holder): Holder {
  const [holder] = useState(create)
  useEffect(() => () => holder.close(), [holder])
  return holder
}
