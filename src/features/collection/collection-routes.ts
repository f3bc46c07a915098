import { route } from '../../core/navigation/route'
import { createInventoryList } from './inventory'
import { InventoryPage } from './inventory-page'
import { createOwnSetsList, createThemeSetsList } from './sets'
import { OwnSetsPage, ThemePage } from './sets-page'

declare module '../../core/navigation/route' {
  interface PageArguments {
    /** The parts of all sets that the user owns. */
    collection_bricks: object
    /** The sets that the user owns. */
    '/collection_sets': object
    /** All sets of a theme. */
    '/collection_theme': { id: string; name: string }
  }
}

export const ownSetsRoute = route('/collection_sets', {
  open: (services) => ({ sets: createOwnSetsList(services), saved: services.savedIdeas }),
  page: OwnSetsPage,
})

export const themeRoute = route('/collection_theme', {
  open: (services, { name }) => ({ sets: createThemeSetsList(services, name), saved: services.savedIdeas }),
  page: ThemePage,
})

export const inventoryRoute = route('collection_bricks', {
  open: (services) => ({ inventory: createInventoryList(services) }),
  page: InventoryPage,
})
