import { expect, test } from 'vitest'
import { GetUserPartsForIdea } from '../../../src/features/ideas/idea-page/operations.generated'
import { PomBBoxByScan, PomUpdateParts } from '../../../src/features/pile/operations.generated'
import { SaveScanDraft, UseScanDraft } from '../../../src/features/scanner/operations.generated'
import { world } from '../../bricks/world'
import { createPhoto, fakeRecogniser, startTestServer } from '../../testing/test-server'

const width = 327

test('an idea shows all matching bricks of the pile, but only as many from pockets as it needs, in its colours', async () => {
  const idea = [...world().ideas.values()].find(({ parts }) => parts.length > 2)!
  const { part, colour } = idea.parts[0]!
  const needed = idea.parts.filter((other) => other.part === part)
  const quantity = needed.reduce((sum, other) => sum + other.quantity, 0)
  const bricks = Array.from({ length: quantity + 20 }, () => part)
  const server = await startTestServer({ recogniser: fakeRecogniser([...bricks, 'another']) })
  const user = await server.signIn()
  const family = world().colours.get(colour)!.family

  for (const scan_type of ['CURRENT', 'POM'] as const) {
    await user.request(SaveScanDraft, { image: await createPhoto(), width, is_demo: false })
    const scanId = (await user.request(UseScanDraft, { scan_type })).use_scan_draft!.scan_id!
    const { scan_bboxes } = await user.request(PomBBoxByScan, { scanId, width })
    // Only the last bricks have the colour that the idea needs.
    const brickIds = scan_bboxes!.slice(0, bricks.length).map((brick) => brick!.part_id!)
    const parts = brickIds.map((part_id, at) => ({
      part_id,
      color_name: at < bricks.length - needed[0]!.quantity ? 'None of these' : family,
    }))
    await user.request(PomUpdateParts, { scanId, width, parts })

    const response = await user.request(GetUserPartsForIdea, {
      buildable_id: idea.id,
      data_source: scan_type,
      width,
    })
    const shown = response.user_buildable_parts!.parts!
    expect(shown.length).toBe(scan_type === 'CURRENT' ? brickIds.length : quantity + Math.min(quantity, 2))
    const inNeededColour = shown.filter((brick) => brick!.color_name === family)
    expect(inNeededColour.length, scan_type).toBe(needed[0]!.quantity)
  }
  await server.close()
})
