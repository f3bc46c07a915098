import { verifyDeveloperAccessCode } from './access-code'
import { openTextEntry } from './text-entry'

/** Gives whether it was the right one; undefined when none was entered. */
export async function enterAccessCode(): Promise<boolean | undefined> {
  const code = await openTextEntry({ prompt: 'please enter password', isMasked: true })
  return code === undefined ? undefined : verifyDeveloperAccessCode(code)
}
