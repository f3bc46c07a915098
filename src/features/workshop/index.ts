export { DemoCard } from './motivator-card'
