import { Component, type ReactNode } from 'react'
import { PageFailed } from './page-pending'

interface PageErrorBoundaryProps {
  onBack?: () => void
  children: ReactNode
}

/** Shows an error if a page can't be rendered, so that the other pages stay usable. */
export class PageErrorBoundary extends Component<PageErrorBoundaryProps, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError(): { failed: boolean } {
    return { failed: true }
  }

  override render(): ReactNode {
    if (!this.state.failed) return this.props.children
    return <PageFailed onRetry={() => this.setState({ failed: false })} onBack={this.props.onBack} />
  }
}
