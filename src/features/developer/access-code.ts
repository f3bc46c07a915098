const iterations = 100

/**
 * Checks the code that opens the pages for testers. `node tools/access-code.js CODE` prints the build
 * settings for it, `VITE_ACCESS_SALT` and `VITE_ACCESS_DIGEST`. Without them every code is rejected.
 */
export async function verifyDeveloperAccessCode(
  code: string,
  {
    VITE_ACCESS_SALT: salt = '',
    VITE_ACCESS_DIGEST: expectedDigest = '',
  }: Partial<Record<string, string>> = import.meta.env,
): Promise<boolean> {
  if (!salt || expectedDigest.length !== 128) return false
  const encoder = new TextEncoder()
  const key = await crypto.subtle.importKey('raw', encoder.encode(code), 'PBKDF2', false, ['deriveBits'])
  const algorithm = { name: 'PBKDF2', hash: 'SHA-256', salt: encoder.encode(salt), iterations }
  const derived = new Uint8Array(await crypto.subtle.deriveBits(algorithm, key, 512))
  const digest = Array.from(derived, (byte) => byte.toString(16).padStart(2, '0')).join('')
  // Compares all characters, so that the time taken doesn't reveal how many of them match.
  let difference = 0
  for (let index = 0; index < 128; index++)
    difference |= digest.charCodeAt(index) ^ expectedDigest.charCodeAt(index)
  return difference === 0
}
