import type { AnalyticsSource } from '../../core/analytics/source'
import type { IdeaSummary } from '../../core/models/idea'
import type { PilePart } from '../../core/models/pile-part'
import type { ScanMode } from '../../core/models/scan-mode'

export interface InstructionsArguments {
  ideaId: string
  source: AnalyticsSource
  /** Where the bricks come from; without it no part is marked as found or missing. */
  partsSource?: ScanMode
  /** What the page that opens the instructions knows already; fetched when absent. */
  idea?: IdeaSummary
  /** The user's pieces for this idea, from `partsSource`. */
  userParts?: readonly PilePart[]
}

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/builder': InstructionsArguments
  }
  interface PageResults {
    /** The page on which the user left, counted from 0. Whoever presses Back tells it by `InstructionPageChanged` only. */
    '/builder': number
  }
}

declare module '../../core/events' {
  interface AppEvents {
    /** The user has left an idea's instructions on this page, counted from 0. */
    InstructionPageChanged: { ideaId: string; page: number }
  }
}
