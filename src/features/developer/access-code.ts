const iterations = 100

/**
 * Whether this is the testers' code. Salt and digest are settings of the build, `VITE_ACCESS_SALT` and
 * `VITE_ACCESS_DIGEST` (`node tools/access-code.js CODE` makes them); without them no code is right.
 */
export async function verifyDeveloperAccessCode(
  code: string,
  {
    VITE_ACCESS_SALT: salt = '',
    VITE_ACCESS_DIGEST: expected = '',
  }: Partial<Record<string, string>> = import.meta.env,
): Promise<boolean> {
  if (!salt || expected.length !== 128) return false
  const bytes = new TextEncoder()
  const key = await crypto.subtle.importKey('raw', bytes.encode(code), 'PBKDF2', false, ['deriveBits'])
  const algorithm = { name: 'PBKDF2', hash: 'SHA-256', salt: bytes.encode(salt), iterations }
  const derived = new Uint8Array(await crypto.subtle.deriveBits(algorithm, key, 512))
  const digest = Array.from(derived, (byte) => byte.toString(16).padStart(2, '0')).join('')
  // All of it is compared, so that the time tells nothing.
  let difference = 0
  for (let at = 0; at < 128; at++) difference |= digest.charCodeAt(at) ^ expected.charCodeAt(at)
  return difference === 0
}
