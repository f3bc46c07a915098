import type { GetLeaderBoardQuery } from '../../../core/api/types.generated'
import { toUserProfile, type UserProfile } from '../../../core/models/user-profile'
import type { PickServices } from '../../../core/services'
import { GetLeaderBoard } from './operations.generated'

export interface LeaderboardEntry {
  readonly rank: number
  /** Number of bricks that the user has added to pockets this month. */
  readonly currentParts: number
  readonly totalParts: number
  readonly user: UserProfile
}

export interface Leaderboard {
  /** The signed-in user, with the users ranked just above and below. */
  readonly rivals: readonly LeaderboardEntry[]
  readonly top: readonly LeaderboardEntry[]
}

type Rows = NonNullable<GetLeaderBoardQuery['scan_leaderboard']>['edges']

export async function fetchLeaderboard({ api }: PickServices<'api'>, pageSize: number): Promise<Leaderboard> {
  const variables = { pageSize, recreateAvatar: false }
  const { scan_leaderboard: board } = await api.request(GetLeaderBoard, variables)
  return { rivals: toEntries(board?.neighbors ?? []), top: toEntries(board?.edges ?? []) }
}

/** Returns undefined if the user has no rank, because they have added no bricks this month. */
export function ownEntryOf({ rivals, top }: Leaderboard): LeaderboardEntry | undefined {
  return [...rivals, ...top].find(({ user, currentParts }) => user.isCurrentUser && currentParts > 0)
}

function toEntries(rows: Rows): LeaderboardEntry[] {
  return rows.flatMap((row) =>
    row?.user
      ? {
          rank: row.rank,
          currentParts: row.current_part_count,
          totalParts: row.total_part_count,
          user: toUserProfile(row.user),
        }
      : [],
  )
}
