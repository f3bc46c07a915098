/** "/ideas/:id": a parameter is any text without a slash. */
export interface LinkPattern<Target> {
  readonly path: string
  readonly target: Target
}

export type LinkParameters = Readonly<Record<string, string>>

interface MatchedLink<Target> {
  readonly target: Target
  readonly parameters: LinkParameters
}

/** The first pattern that takes the whole path wins. What the link's own query names wins over its path. */
export function matchLink<Target>(
  patterns: readonly LinkPattern<Target>[],
  path: string,
  query: URLSearchParams,
): MatchedLink<Target> | undefined {
  const steps = path.replace(/\/+$/, '').split('/')
  for (const { path: pattern, target } of patterns) {
    const names = pattern.split('/')
    if (names.length !== steps.length) continue
    const found: Record<string, string> = {}
    const fits = names.every((name, at) => {
      const step = steps[at]!
      if (!name.startsWith(':')) return name === step
      found[name.slice(1)] = decode(step)
      return step !== ''
    })
    if (fits)
      return { target, parameters: { page_source: 'notification', ...found, ...Object.fromEntries(query) } }
  }
  return undefined
}

function decode(step: string): string {
  try {
    return decodeURIComponent(step)
  } catch {
    return step
  }
}
