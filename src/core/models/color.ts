/** Converts the server's "#RRGGBB" or "#AARRGGBB" to a CSS colour. Returns blue for any other text. */
export function colorFromHex(text: string): string {
  const digits = text.replaceAll('#', '').trim()
  if (/^[\da-f]{6}$/i.test(digits)) return `#${digits}`
  if (/^[\da-f]{8}$/i.test(digits)) return `#${digits.slice(2)}${digits.slice(0, 2)}`
  return '#1975D6'
}
