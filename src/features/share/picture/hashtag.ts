import { showFailure, showToast } from '../../../design-system'
import { text } from '../../../l10n'
import { copyText } from '../../../platform/share-out'

export const hashtag = '#stavlinapp'

export async function copyHashtag(): Promise<void> {
  const t = text()
  try {
    await copyText(hashtag)
    showToast(t('Hashtag copied to clipboard'), { icon: 'copy-s', milliseconds: 1000 })
  } catch {
    showFailure()
  }
}
