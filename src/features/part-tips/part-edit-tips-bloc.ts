import type { PickServices } from '../../core/services'
import { StateHolder } from '../../core/state-holder'
import { flagPreference, type Preferences } from '../../core/storage/preferences'

declare module '../../core/services' {
  interface AppServices {
    readonly tips: PartEditTipsBloc
  }
}

const seenPreferences = {
  bulkEdit: flagPreference('didShowBulkEditTipKey'),
  colorEdit: flagPreference('didShowColorEditTipKey'),
  guessPart: flagPreference('didShowGuessPartTipKey'),
  partLocator: flagPreference('didShowPartLocatorTipKey'),
  partRemove: flagPreference('didShowPartRemoveTipKey'),
  partEdit: flagPreference('didShowPartEditTipKey'),
}

export type TipType = keyof typeof seenPreferences

interface PartEditTipsState extends Readonly<Record<TipType, boolean>> {
  /** Whether a tip covers the page. The tab bar is hidden meanwhile. */
  readonly isCovering: boolean
}

/** Remembers which tips about editing bricks the user has seen. Each is shown once. */
export class PartEditTipsBloc extends StateHolder<PartEditTipsState> {
  readonly #preferences: Preferences

  constructor({ preferences }: PickServices<'preferences'>) {
    const readSeen = (type: TipType) => [type, preferences.get(seenPreferences[type])] as const
    const seenTips = Object.fromEntries((Object.keys(seenPreferences) as TipType[]).map(readSeen))
    super({ ...(seenTips as Record<TipType, boolean>), isCovering: false })
    this.#preferences = preferences
  }

  /** Called when a tip appears. Returns the function to call when it disappears. */
  coverPage(): () => void {
    this.emit({ isCovering: true })
    return () => this.emit({ isCovering: false })
  }

  partEditTipShown(type: TipType): void {
    this.#preferences.set(seenPreferences[type], true)
    this.emit({ [type]: true })
  }
}
