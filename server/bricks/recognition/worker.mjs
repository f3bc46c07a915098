// Worker threads start from JavaScript; this one learns TypeScript first.
import { register } from 'tsx/esm/api'

register()
await import('./worker.ts')
