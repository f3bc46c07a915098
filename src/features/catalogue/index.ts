export { fetchOwnParts, type OwnParts, searchCatalogParts } from './api'

export { PartBrowserBloc } from './results/part-browser-bloc'
export { openPartFinder } from './finder/part-finder'
export { groupTab, inGroupOrder, kindOf, titleOf } from './part-groups'
export { PartResults } from './results/part-results'
