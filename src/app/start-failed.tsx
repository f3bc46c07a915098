import { PageFailed } from './shell/page-pending'

export function StartFailed() {
  return <PageFailed onRetry={() => location.reload()} />
}
