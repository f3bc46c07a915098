const dayMs = 24 * 60 * 60 * 1000

/** Whole days since a scan was taken; 0 when nobody knows. */
export function daysSince(scanDate: Date | null, now = Date.now()): number {
  return scanDate ? Math.max(0, Math.floor((now - scanDate.getTime()) / dayMs)) : 0
}
