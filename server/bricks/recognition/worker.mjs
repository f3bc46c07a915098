// Worker threads can only start from JavaScript, so this file enables TypeScript first.
import { register } from 'tsx/esm/api'

register()
await import('./worker.ts')
