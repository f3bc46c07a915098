import { GetJsonConfig } from '../../../core/api/operations.generated'
import type { PomPartFragment } from '../../../core/api/types.generated'
import { type Brick, toBrick } from '../../../core/models/brick'
import { PomUpdateParts } from '../operations.generated'
import { AppStatusBloc } from '../../../core/settings/app-status-bloc'
import { testServices } from '../../../core/testing'
import { PartCatalogBloc } from '../../catalogue/catalogue-bloc'
import { GetPomPartCatalog } from '../../catalogue/operations.generated'
import { PartEditTipsBloc } from '../../part-tips/part-edit-tips-bloc'
import { ScansSummaryBloc } from '../../pockets/scans-bloc'
import type { BrickServices } from './bricks-page-bloc'

/** Creates the services for `EditableBricks`. */
export function pileServices(services = testServices()) {
  const api = { ...services.api, onRequestEnded() {} }
  return { ...services, status: new AppStatusBloc({ ...services, api }) }
}

/** Creates a brick as the server returns it. */
export function brickResponse(part_id: string, overrides: Partial<PomPartFragment> = {}): PomPartFragment {
  return {
    part_id,
    scan_id: 'pocket',
    part_num: '3001',
    color_name: 'Reds',
    is_available: true,
    is_transparent: false,
    bbox: { left: 0.1, top: 0.1, right: 0.2, bottom: 0.2 },
    ...overrides,
  } as PomPartFragment
}

export function brick(id: string, overrides: Partial<Brick> = {}): Brick {
  return { ...toBrick(brickResponse(id)), ...overrides }
}

/** Mocks a server that saves changed bricks. Returns the saved bricks by id. */
export function mockBrickUpdates(
  services: ReturnType<typeof testServices>,
  bricks: readonly PomPartFragment[],
) {
  const savedBricks = new Map(bricks.map((part) => [part.part_id!, part]))
  services.mockOperation(PomUpdateParts, ({ parts }) => {
    const updatedParts = [parts].flat().flatMap((part) => {
      if (!part) return []
      const updated = {
        ...savedBricks.get(part.part_id),
        ...JSON.parse(JSON.stringify(part)),
      } as PomPartFragment
      savedBricks.set(part.part_id, updated)
      return [updated]
    })
    return { update_pom_part: { parts: updatedParts } }
  })
  return savedBricks
}

/** Creates the services for pages with bricks. */
export function brickServices(services: ReturnType<typeof testServices>): BrickServices {
  services.mockOperation(GetPomPartCatalog, () => ({ pom_part_catalog: null }))
  services.mockOperation(GetJsonConfig, () => ({ json_config: null }))
  return {
    ...pileServices(services),
    scans: new ScansSummaryBloc(services),
    catalogue: new PartCatalogBloc(services),
    tips: new PartEditTipsBloc(services),
  }
}
