import { verifyDeveloperAccessCode } from './access-code'
import { openTextEntry } from './text-entry'

/** Asks for the access code. Returns whether it is correct, or undefined if the user has entered none. */
export async function enterAccessCode(): Promise<boolean | undefined> {
  const code = await openTextEntry({ prompt: 'please enter password', isMasked: true })
  return code === undefined ? undefined : verifyDeveloperAccessCode(code)
}
