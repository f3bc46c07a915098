import { LoadedBloc } from '../../../core/loaded'
import { route } from '../../../core/navigation/route'
import type { Use } from '../../../core/services'
import { onChange } from '../../../core/state-holder'
import { fetchOwnParts, PartBrowserBloc, searchCatalogParts } from '../../catalogue'
import { partTools, type PartTools } from '../parts/part-tools'
import { MyPartsPage } from './my-parts-page'
import { UnknownPartsBloc } from './unknown-parts-bloc'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    /** Every part of all pockets. */
    '/workshopParts': object
  }
}

export type MyPartsServices = Use<'api' | 'events' | keyof PartTools>

/** What it takes to look through the user's own parts, beginning at a group or even one of its categories. */
export function myParts(services: MyPartsServices, place: { group: string; category?: string }) {
  const { api, events } = services
  const own = new LoadedBloc(events, () => fetchOwnParts(api))
  own.onClose(events.on('PartsChanged', () => void own.load()))
  const browser = new PartBrowserBloc((query) => searchCatalogParts(api, query), place)
  const unknown = new UnknownPartsBloc(services)
  unknown.onClose(
    onChange(
      browser,
      ({ group }) => group,
      (group) => group === 'Unknown' && void unknown.load(),
    ),
  )
  return { own, browser, unknown, ...partTools(services) }
}

export type MyParts = ReturnType<typeof myParts>

export const myPartsRoute = route('/workshopParts', {
  open: (services: MyPartsServices) => myParts(services, { group: 'All' }),
  page: MyPartsPage,
})
