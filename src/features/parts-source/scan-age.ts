const dayMs = 24 * 60 * 60 * 1000

/** Returns the full days since a scan was taken; 0 if its date is unknown. */
export function daysSince(scanDate: Date | null): number {
  return scanDate ? Math.max(0, Math.floor((Date.now() - scanDate.getTime()) / dayMs)) : 0
}
