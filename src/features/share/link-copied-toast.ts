import { showToast } from '../../design-system'
import { getText } from '../../l10n'

export function showLinkCopiedToast(): void {
  showToast(getText()('Link copied'), { icon: 'link-s', durationMs: 1000 })
}
