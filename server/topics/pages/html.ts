/** Markup that needs no escaping. */
export class Html {
  constructor(readonly text: string) {}
}

type Content = Html | string | number | false | null | undefined | readonly Content[]

/** Creates markup. Escapes all values that are not markup themselves. */
export function html(strings: TemplateStringsArray, ...contents: readonly Content[]): Html {
  return new Html(strings.map((string, index) => string + write(contents[index])).join(''))
}

function write(content: Content): string {
  if (content instanceof Html) return content.text
  if (Array.isArray(content)) return content.map(write).join('')
  if (content === false || content === null || content === undefined) return ''
  return escape(String(content as string | number))
}

const entities: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

function escape(text: string): string {
  return text.replace(/[&<>"']/g, (character) => entities[character]!)
}
