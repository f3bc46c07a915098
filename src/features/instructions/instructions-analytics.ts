import type { AnalyticsProperties, AnalyticsService } from '../../core/analytics/analytics'
import type { AnalyticsSource } from '../../core/analytics/source'
import { incrementCounter } from '../../core/analytics/user-counters'
import { numberPreference, type Preferences } from '../../core/storage/preferences'
import { ideaEventProperties } from '../ideas'
import type { InstructionsState } from './instructions-bloc'

const openedPageCount = numberPreference('instructionsOpenedPagesTotalKey')
const totalPageTimeMs = numberPreference('instructionOpenedPagesTimeTotalKey')

/** Share of the pages after which an idea counts as assembled. */
const assembledShare = 0.9

interface AnalyticsOptions {
  readonly analytics: AnalyticsService
  readonly preferences: Preferences
  readonly source: AnalyticsSource
  /** Returns the name of the source in analytics events; "empty" if `partCount` is 0. */
  readonly sourceName: (partCount: number) => string
}

/** Logs how far users get with an idea, and how long they look at each page. */
export class InstructionsAnalytics {
  #pageOpenedAt = 0
  #isAssembled = false

  constructor(private readonly options: AnalyticsOptions) {}

  shown(state: InstructionsState): void {
    this.#pageOpenedAt = performance.now()
    incrementCounter(this.options.preferences, 'instructions_opened_from_scan_and_build_count')
    this.#log('instruction_shown', state, { instruction_view_percent: percentOf(state) })
  }

  pageTurned(state: InstructionsState): void {
    const { preferences } = this.options
    const now = performance.now()
    const timeMs = Math.trunc(now - this.#pageOpenedAt)
    this.#pageOpenedAt = now
    preferences.set(openedPageCount, preferences.get(openedPageCount) + 1)
    preferences.set(totalPageTimeMs, preferences.get(totalPageTimeMs) + timeMs)

    if ((state.currentPageIndex + 1) / state.pages.length < assembledShare) return
    incrementCounter(preferences, 'almost_assembled_entities_count_from_scan_and_build')
    if (this.#isAssembled) return
    this.#isAssembled = true
    this.#log('assembled', state)
    incrementCounter(preferences, 'assembled_entities_count_from_scan_and_build')
  }

  /** Called when the user opens the list of pockets that contain a part. */
  pocketsShown(state: InstructionsState): void {
    this.#log('pick_from_pockets_shown', state)
  }

  /** Called when the user opens the list of all parts to pick some for the page. */
  partsPickerShown(state: InstructionsState): void {
    this.#log('parts_picker_shown', state)
  }

  closeTapped(state: InstructionsState): void {
    this.#log('instruction_close_tapped', state, { instruction_view_percent: percentOf(state) })
  }

  photoTapped(state: InstructionsState): void {
    this.#log('building_result_photo_tapped', state, { instruction_view_percent: percentOf(state) })
  }

  photoShared(state: InstructionsState): void {
    this.#log('share_building_result_tapped', state, { instruction_view_percent: percentOf(state) })
  }

  /** Returns properties for the event that is logged when the user posts a photo of the build. */
  photoProperties(state: InstructionsState): AnalyticsProperties {
    const { idea_id, ...properties } = this.#describe(state) ?? {}
    return { item_id: idea_id ?? '', ...properties, instruction_view_percent: percentOf(state) }
  }

  #log(event: string, state: InstructionsState, properties: Record<string, number> = {}): void {
    const ideaProperties = this.#describe(state)
    if (ideaProperties) this.options.analytics.logAnalyticsEvent(event, { ...ideaProperties, ...properties })
  }

  #describe({ idea, pages }: InstructionsState): AnalyticsProperties | undefined {
    if (!idea) return undefined
    const { source, sourceName } = this.options
    return {
      ...ideaEventProperties(idea, pages.length),
      page_count: pages.length,
      source,
      state: sourceName(idea.partCount),
    }
  }
}

function percentOf({ currentPageIndex, pages }: InstructionsState): number {
  return ((currentPageIndex + 1) / pages.length) * 100
}
