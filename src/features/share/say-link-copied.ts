import { showToast } from '../../design-system'
import { text } from '../../l10n'

export function sayLinkCopied(): void {
  showToast(text()('Link copied'), { icon: 'link-s', milliseconds: 1000 })
}
