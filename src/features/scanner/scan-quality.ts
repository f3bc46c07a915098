/** How good a shot was: whether to trust what was found in it. */
export interface ScanQuality {
  /** Every check below passed. */
  readonly isGood: boolean
  readonly isAngleOk: boolean
  readonly isOverlapOk: boolean
  readonly isPartsCountOk: boolean
  readonly hasTooFewParts: boolean
  /** Of the area of all boxes. */
  readonly overlapPercent: number
  /** In degrees; null when nothing could be measured. */
  readonly rollAngle: number | null
  readonly pitchAngle: number | null
  /** Seconds from the photo to the server's answer. */
  readonly duration: number
}

export const noQuality: ScanQuality = {
  isGood: false,
  isAngleOk: false,
  isOverlapOk: false,
  isPartsCountOk: false,
  hasTooFewParts: false,
  overlapPercent: 0,
  rollAngle: 0,
  pitchAngle: 0,
  duration: 0,
}
