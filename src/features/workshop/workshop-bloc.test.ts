import { expect, it } from 'vitest'
import { testServices } from '../../core/testing'
import { UserPartsDataBloc } from '../parts-source'
import { UserPartsData } from '../parts-source/operations.generated'
import { WorkshopBloc } from './workshop-bloc'

it('tells what it shows whenever the user comes to it, and leads from a scan to its ideas', async () => {
  const services = testServices({ last_ideas_data_source: '"collection"' })
  services.answer(UserPartsData, () => ({
    user_parts_data: { current_scan: { brick_count: 40 }, user_sets: { total_brick_count: 90 } },
  }))
  const userParts = new UserPartsDataBloc(services)
  const workshop = new WorkshopBloc({ ...services, userParts })
  // Nobody knows yet what there is to see.
  workshop.tabShown()
  expect(services.tracked).toEqual([])
  await userParts.load()
  const shown = ['quick_play_workshop_shown', { state: 'with_scan', parts_count: 40 }]
  expect(services.tracked).toEqual([shown])

  // There is no page for sets yet.
  userParts.workshopModeChanged('collection')
  workshop.tabShown()
  expect(workshop.state.way).toBe('single')
  expect(services.tracked).toEqual([shown, shown])

  expect(userParts.state.selectedSource).toBe('collection')
  workshop.ideasTapped()
  expect(userParts.state.selectedSource).toBe('single')
})
