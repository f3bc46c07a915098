import type { AppEventBus } from '../../core/events'
import { showToast } from '../../design-system/toast/toast'
import { text } from '../../l10n'

declare module '../../core/events' {
  interface AppEvents {
    /** A link went to the clipboard. */
    LinkCopied: object
  }
}

export function sayWhenLinkCopied(events: AppEventBus): void {
  events.on('LinkCopied', () => showToast(text()('Link copied'), { icon: 'link-s', milliseconds: 1000 }))
}
