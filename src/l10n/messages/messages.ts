type Message<Values> = (values: Values) => string
type Count = Message<{ count: number }>
type Name = Message<{ name: string }>
type DoneOfTotal = Message<{ done: number; total: number }>

/** The messages that take counts or names. They are in every language, also in English, under these names. */
export interface Messages {
  pocketNumberLabel: Count
  pileInPocketNotice: Count
  userBlockedNotice: Name
  blockUserAction: Name
  newCollectibleInSet: Message<{ set: string }>
  /** Ends in a comma and a blank, so that a further text can follow. */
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
  /** A kind of parts in its group, such as "Bricks, Slopes". */
  kindInGroup: Message<{ group: string; kind: string }>

  // The words alone, for a number that is drawn in a style of its own.
  followersCaption: Count
  followingsCaption: Count
  partsScannedCaption: Count
  bricksInPocketsCaption: Count
  bricksInSetsCaption: Count
}
