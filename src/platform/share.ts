import { isIosHomeScreenApp } from './device'

export type ShareOutcome = 'shared' | 'cancelled' | 'copied' | 'saved'

/** Whether the device has a share sheet that takes links; many desktops have none. */
export function canShareLink(url: string): boolean {
  return navigator.canShare?.({ url }) ?? false
}

/** Opens the device's own share sheet; where there is none the link is copied. */
export async function shareLink(url: string, title?: string): Promise<ShareOutcome> {
  if (!canShareLink(url)) {
    await copyText(url)
    return 'copied'
  }
  return share({ url, title })
}

/** Opens the device's own share sheet; where it takes no files the file is saved. */
export async function shareFile(file: File, text?: string): Promise<ShareOutcome> {
  if (!navigator.canShare?.({ files: [file] })) {
    saveFile(file)
    return 'saved'
  }
  return share({ files: [file], text })
}

/** On iPhones only their own dialog has "Save Image": a download goes to the files, or lies over the app for good. */
export async function savePicture(file: File): Promise<ShareOutcome> {
  if (isIosHomeScreenApp() !== undefined) return shareFile(file)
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
  // The browser reads the file after the click.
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
