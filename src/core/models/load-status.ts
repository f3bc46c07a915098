export type LoadStatus = 'initial' | 'loading' | 'success' | 'error'
