export * from './source-name'
export * from './user-parts-bloc'
