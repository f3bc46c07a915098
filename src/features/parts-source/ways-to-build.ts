import type { ScanMode } from '../../core/models/scan-mode'

/** The ways to build that the workshop has a page for. */
export const waysToBuild = ['single'] as const satisfies readonly ScanMode[]

export type WayToBuild = (typeof waysToBuild)[number]

export function isWayToBuild(mode: ScanMode): mode is WayToBuild {
  return waysToBuild.some((way) => way === mode)
}
