import { showErrorToast, showToast } from '../../../design-system'
import { getText } from '../../../l10n'
import { copyText } from '../../../platform/share'

export const hashtag = '#stavlinapp'

export async function copyHashtag(): Promise<void> {
  const t = getText()
  try {
    await copyText(hashtag)
    showToast(t('Hashtag copied to clipboard'), { icon: 'copy-s', durationMs: 1000 })
  } catch {
    showErrorToast()
  }
}
