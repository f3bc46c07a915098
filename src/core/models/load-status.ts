/** `gone`: it no longer exists, or never did. Unlike after an `error`, trying again is no use. */
export type LoadStatus = 'initial' | 'loading' | 'success' | 'error' | 'gone'
