import { showFailure, showToast } from '../../../design-system'
import { text } from '../../../l10n'
import { copyText } from '../../../platform/share-out'

export const hashtag = '#stavlinapp'

/** A setting of the build. Without it our own page takes its place. */
export function instagramAddress(): string {
  const { VITE_INSTAGRAM_URL, VITE_SERVER } = import.meta.env as Partial<Record<string, string>>
  return VITE_INSTAGRAM_URL || new URL('/community', VITE_SERVER || location.origin).href
}

export async function copyHashtag(): Promise<void> {
  const t = text()
  try {
    await copyText(hashtag)
    showToast(t('Hashtag copied to clipboard'), { icon: 'copy-s', milliseconds: 1000 })
  } catch {
    showFailure()
  }
}
