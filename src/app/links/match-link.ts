/** Pattern such as "/ideas/:id". A parameter matches any text without a slash. */
export interface LinkPattern<Target> {
  readonly path: string
  readonly target: Target
}

export type LinkParameters = Readonly<Record<string, string>>

interface MatchedLink<Target> {
  readonly target: Target
  readonly parameters: LinkParameters
}

/**
 * Returns the target of the first pattern that matches the whole path. Parameters in the query override those
 * in the path.
 */
export function matchLink<Target>(
  patterns: readonly LinkPattern<Target>[],
  path: string,
  query: URLSearchParams,
): MatchedLink<Target> | undefined {
  const segments = path.replace(/\/+$/, '').split('/')
  for (const { path: pattern, target } of patterns) {
    const patternSegments = pattern.split('/')
    if (patternSegments.length !== segments.length) continue
    const pathParameters: Record<string, string> = {}
    const isMatch = patternSegments.every((patternSegment, index) => {
      const segment = segments[index]!
      if (!patternSegment.startsWith(':')) return patternSegment === segment
      pathParameters[patternSegment.slice(1)] = decode(segment)
      return segment !== ''
    })
    if (isMatch)
      return {
        target,
        parameters: { page_source: 'notification', ...pathParameters, ...Object.fromEntries(query) },
      }
  }
  return undefined
}

function decode(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return segment
  }
}
