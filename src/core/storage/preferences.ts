/** A value that is stored on the device. Features declare theirs in their own folder. */
export interface Preference<Value> {
  readonly key: string
  /** Returned if nothing is stored, or something that `accepts` rejects. */
  readonly fallback: Value
  readonly accepts: (stored: unknown) => stored is Value
}

export function flagPreference(key: string): Preference<boolean> {
  return { key, fallback: false, accepts: (stored) => typeof stored === 'boolean' }
}

export function numberPreference(key: string, fallback = 0): Preference<number> {
  return { key, fallback, accepts: (stored): stored is number => Number.isFinite(stored) }
}

export function textPreference(key: string): Preference<string> {
  return { key, fallback: '', accepts: (stored) => typeof stored === 'string' }
}

export function choicePreference<const Value extends string>(
  key: string,
  values: readonly Value[],
  fallback: NoInfer<Value>,
): Preference<Value> {
  return { key, fallback, accepts: (stored): stored is Value => values.includes(stored as Value) }
}

type KeyValueStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'key' | 'length'>

/** Opens the browser's storage. If access is denied, values are only kept until the page is closed. */
export function openStorage(kind: 'localStorage' | 'sessionStorage' = 'localStorage'): KeyValueStorage {
  try {
    return globalThis[kind]
  } catch {
    return memoryStorage()
  }
}

export function memoryStorage(entries = new Map<string, string>()): KeyValueStorage {
  return {
    getItem: (key) => entries.get(key) ?? null,
    setItem: (key, value) => void entries.set(key, value),
    removeItem: (key) => void entries.delete(key),
    key: (index) => [...entries.keys()][index] ?? null,
    get length() {
      return entries.size
    },
  }
}

export class Preferences {
  constructor(private readonly storage: KeyValueStorage) {}

  get<Value>(preference: Preference<Value>): Value {
    try {
      const stored: unknown = JSON.parse(this.storage.getItem(preference.key) ?? 'null')
      return preference.accepts(stored) ? stored : preference.fallback
    } catch {
      return preference.fallback
    }
  }

  has(preference: Preference<unknown>): boolean {
    return this.storage.getItem(preference.key) !== null
  }

  /** Never throws: if the storage is full or access is denied, the value just isn't saved. */
  set<Value>(preference: Preference<Value>, value: Value): void {
    try {
      this.storage.setItem(preference.key, JSON.stringify(value))
    } catch (error) {
      console.warn('A preference could not be saved:', preference.key, error)
    }
  }

  remove(preference: Preference<unknown>): void {
    this.storage.removeItem(preference.key)
  }

  /** Deletes everything that is stored, except these preferences. */
  clear(keep: readonly Preference<unknown>[]): void {
    const keys = Array.from({ length: this.storage.length }, (_, index) => this.storage.key(index))
    for (const key of keys)
      if (key !== null && !keep.some((preference) => preference.key === key)) this.storage.removeItem(key)
  }
}
