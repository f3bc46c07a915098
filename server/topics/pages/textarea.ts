import * as v from 'valibot'

export const maxTextLength = 2000

/** Text of a `textarea`. Browsers send each line break as two characters, but count it as one. */
export const textSchema = v.pipe(
  v.string(),
  v.transform((text) => text.replaceAll('\r\n', '\n')),
  v.trim(),
  v.maxLength(maxTextLength),
)
