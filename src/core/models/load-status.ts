/** `gone`: the data no longer exists, or never did. Unlike after an `error`, retrying doesn't help. */
export type LoadStatus = 'initial' | 'loading' | 'success' | 'error' | 'gone'
