type Message<Values> = (values: Values) => string
type Count = Message<{ count: number }>
type Name = Message<{ name: string }>
type DoneOfTotal = Message<{ done: number; total: number }>

/** Messages that contain counts or names. Every language defines them, including English. */
export interface Messages {
  pocketNumberLabel: Count
  pileInPocketNotice: Count
  userBlockedNotice: Name
  blockUserAction: Name
  newCollectibleInSet: Message<{ set: string }>
  /** Ends with a comma and a space, because `ideasCountTail` follows. */
  puzzlesCountLead: Count
  ideasCountTail: Count
  morePuzzlesToGo: Count
  reviewedOfTotal: DoneOfTotal
  bricksReviewedOfTotal: DoneOfTotal
  bricksReviewedPercent: Message<{ percent: number }>
  pickedOfTotal: DoneOfTotal
  pickPieces: Count
  totalCount: Count
  matchPercent: Message<{ percent: number }>
  daysAgo: Count
  scansCount: Count
  bricksCount: Count
  partsCount: Count
  moreToReveal: Count
  photosCount: Count
  resultsCount: Count
  pocketsAndBricksCount: Message<{ pockets: number; bricks: number }>
  /** A category of parts within its group, such as "Bricks, Slopes". */
  kindInGroup: Message<{ group: string; kind: string }>

  // Only the words. The count is displayed separately, in its own style.
  followersCaption: Count
  followingsCaption: Count
  partsScannedCaption: Count
  bricksInPocketsCaption: Count
  bricksInSetsCaption: Count
}
