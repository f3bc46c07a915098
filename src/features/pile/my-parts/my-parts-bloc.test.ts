import { expect, it, vi } from 'vitest'
import { offline, testServices } from '../../../core/testing'
import { PomPartsSummary, PomSearchParts } from '../../catalogue/operations.generated'
import { PomScansSummary } from '../../pockets/operations.generated'
import { partServices } from '../parts/testing'
import { MyPartsBloc } from './my-parts-bloc'

it('counts again what a search has found once bricks were taken out', async () => {
  const services = testServices()
  services.answer(PomPartsSummary, offline)
  services.answer(PomScansSummary, offline)
  let userQuantity = 4
  services.answer(PomSearchParts, () => ({
    part_search: { edges: [{ part_num: '3001', user_quantity: userQuantity }] },
  }))
  const parts = new MyPartsBloc(partServices(services) as MyPartsBloc['services'])
  parts.browser.textChanged('3001')
  await parts.browser.searchRequested()
  userQuantity = 2
  services.events.send('PartsChanged', {})
  await vi.waitFor(() => expect(parts.browser.state.results).toMatchObject([{ userQuantity: 2 }]))
})
