import type { Use } from '../../core/services'
import { StateHolder } from '../../core/state-holder'
import { flagPreference, type Preferences } from '../../core/storage/preferences'

declare module '../../core/services' {
  interface AppServices {
    readonly tips: PartEditTipsBloc
  }
}

const seen = {
  bulkEdit: flagPreference('didShowBulkEditTipKey'),
  colorEdit: flagPreference('didShowColorEditTipKey'),
  guessPart: flagPreference('didShowGuessPartTipKey'),
  partLocator: flagPreference('didShowPartLocatorTipKey'),
  partRemove: flagPreference('didShowPartRemoveTipKey'),
  partEdit: flagPreference('didShowPartEditTipKey'),
}

export type TipType = keyof typeof seen

type PartEditTipsState = Readonly<Record<TipType, boolean>>

/** Which of the tips about putting bricks right the user has seen. Each comes once. */
export class PartEditTipsBloc extends StateHolder<PartEditTipsState> {
  readonly #preferences: Preferences

  constructor({ preferences }: Use<'preferences'>) {
    const isSeen = (type: TipType) => [type, preferences.get(seen[type])] as const
    super(Object.fromEntries((Object.keys(seen) as TipType[]).map(isSeen)) as PartEditTipsState)
    this.#preferences = preferences
  }

  partEditTipShown(type: TipType): void {
    this.#preferences.set(seen[type], true)
    this.emit({ [type]: true })
  }
}
