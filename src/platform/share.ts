import { isIos } from './device'

export type ShareOutcome = 'shared' | 'cancelled' | 'copied' | 'saved'

/** Whether the device has a share sheet for links. Many desktop computers have none. */
export function canShareLink(url: string): boolean {
  return navigator.canShare?.({ url }) ?? false
}

/** Opens the device's share sheet, or copies the link if there is none. */
export async function shareLink(url: string): Promise<ShareOutcome> {
  if (!canShareLink(url)) {
    await copyText(url)
    return 'copied'
  }
  return share({ url })
}

/** Opens the device's share sheet, or saves the file if the sheet doesn't accept files. */
export async function shareFile(file: File, text?: string): Promise<ShareOutcome> {
  if (!navigator.canShare?.({ files: [file] })) {
    saveFile(file)
    return 'saved'
  }
  return share({ files: [file], text })
}

/**
 * Saves a picture on the device. iPhones offer "Save Image" only in the share sheet: a download would go to
 * the Files app, or cover the app with no way back.
 */
export async function savePicture(file: File): Promise<ShareOutcome> {
  if (isIos()) return shareFile(file)
  saveFile(file)
  return 'saved'
}

export function copyText(text: string): Promise<void> {
  return navigator.clipboard.writeText(text)
}

export function saveFile(file: File): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = file.name
  link.click()
  // The browser reads the file only after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}

async function share(content: ShareData): Promise<ShareOutcome> {
  try {
    await navigator.share(content)
    return 'shared'
  } catch (error) {
    if ((error as DOMException).name === 'AbortError') return 'cancelled'
    throw error
  }
}
