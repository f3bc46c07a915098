/** Returns how many of an idea's parts the user has, in percent. */
export function partsMatchPercent(partCount: number, userPartCount: number | null): number {
  return Math.round(matchRatio(partCount, userPartCount) * 100)
}

/** Rates from 0 to 5 how many of an idea's parts the user has. Only a complete match is rated 5. */
export function partsMatchLevel(partCount: number, userPartCount: number | null): number {
  const level = matchRatio(partCount, userPartCount) * 5
  return level < 5 ? Math.min(4, Math.round(level)) : 5
}

function matchRatio(partCount: number, userPartCount: number | null): number {
  return partCount > 0 ? Math.min(1, Math.max(0, (userPartCount ?? 0) / partCount)) : 0
}
