import { type FunctionComponent, memo, useEffect, useMemo } from 'react'
import { NavigatorContext } from '../../core/navigation/navigator'
import type { OpenPage, OpenPageState } from '../../core/navigation/open-page'
import type { PageNavigator } from '../../core/navigation/page-navigator'
import { PageContext } from '../../core/navigation/use-back-handler'
import { onNetworkChange } from '../../platform/connection'
import { PageErrorBoundary } from './page-error-boundary'
import { PageFailed, PageLoading } from './page-pending'

interface PageViewProps {
  page: OpenPage
  pageState: OpenPageState
  navigator: PageNavigator
}

/** A page, or a placeholder until its code has loaded. */
export const PageView = memo(function PageView({ page, pageState, navigator }: PageViewProps) {
  const { status, view, holders } = pageState
  const pageNavigator = useMemo(() => navigator.boundTo(page), [navigator, page])
  const goBack = navigator.isFirst(page) ? undefined : () => pageNavigator.pop()

  const hasFailed = status === 'error'
  useEffect(() => (hasFailed ? onNetworkChange(() => void page.load()) : undefined), [hasFailed, page])

  if (hasFailed) return <PageFailed onRetry={() => void page.load()} onBack={goBack} />
  if (!view) return <PageLoading onBack={goBack} />
  const Page = view as FunctionComponent<{ args: object }>
  return (
    <NavigatorContext value={pageNavigator}>
      <PageContext value={page}>
        <PageErrorBoundary onBack={goBack}>
          <Page {...holders} args={page.descriptor.args} />
        </PageErrorBoundary>
      </PageContext>
    </NavigatorContext>
  )
})
