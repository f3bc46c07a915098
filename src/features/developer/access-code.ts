const iterations = 100

/**
 * Whether this is the testers' code. Salt and digest are settings of the build, `VITE_ACCESS_SALT` and
 * `VITE_ACCESS_DIGEST` (`node tools/access-code.js CODE` makes them); without them no code is right.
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
  // All of it is compared, so that the time tells nothing.
  let difference = 0
  for (let index = 0; index < 128; index++)
    difference |= digest.charCodeAt(index) ^ expectedDigest.charCodeAt(index)
  return difference === 0
}
