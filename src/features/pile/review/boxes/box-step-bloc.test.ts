import { expect, test } from 'vitest'
import type { Box } from '../../../../core/models/brick'
import { PomAddPart, PomDeletePart } from '../../operations.generated'
import { EditableBricks } from '../../bricks/editable-bricks'
import { brick, brickResponse, pileServices } from '../../bricks/testing'
import { BoxStepBloc } from './box-step-bloc'

const photoSize = { width: 1000, height: 1000 }
const box = (left: number, top: number, right: number, bottom: number): Box => ({ left, top, right, bottom })

function createBoxStep() {
  const services = pileServices()
  services.mockOperation(PomAddPart, ({ bbox_id, bbox }) => ({
    add_scan_part: { part: brickResponse(bbox_id!, { bbox: bbox as never }) },
  }))
  services.mockOperation(PomDeletePart, () => ({ delete_pom_part: { success: true } }))
  const pile = new EditableBricks(services, () => true)
  pile.bricksLoaded([
    brick('large', { boundingBox: box(0, 0, 0.8, 0.8) }),
    brick('small', { boundingBox: box(0.2, 0.2, 0.4, 0.4) }),
  ])
  const boxes = new BoxStepBloc(pile)
  return { services, pile, boxes, getEditedBrick: () => boxes.state.editedBrick }
}

test('a tap selects the smallest box below it, and a tap outside the selected box confirms it', async () => {
  const { services, pile, boxes, getEditedBrick } = createBoxStep()
  void boxes.photoTapped(0.2, 0.3, photoSize)
  expect(getEditedBrick()?.partId, 'on the edge').toBe('large')
  boxes.boxCancelled()
  void boxes.photoTapped(0.3, 0.3, photoSize)
  expect(getEditedBrick()?.partId).toBe('small')
  void boxes.photoTapped(0.35, 0.35, photoSize)
  expect(getEditedBrick()?.partId, 'inside').toBe('small')
  // The user's earlier change to the brick is saved meanwhile.
  pile.bricksLoaded(structuredClone(pile.state.bricks))
  // The box is unchanged, so the server doesn't recognise the brick again.
  await boxes.photoTapped(0.7, 0.7, photoSize)
  expect([getEditedBrick(), services.requestsOf(PomAddPart)]).toEqual([null, []])
})

test('cancelling removes a new box and restores a moved one', async () => {
  const { services, pile, boxes } = createBoxStep()
  const before = pile.state.bricks
  boxes.boxAdded(0.5, 0.5, 'pocket', photoSize)
  boxes.boxMoved(0.1, 0.1)
  boxes.boxCancelled()
  void boxes.photoTapped(0.3, 0.3, photoSize)
  boxes.boxMoved(0.1, 0.1)
  boxes.boxCancelled()
  boxes.boxAdded(0.5, 0.5, 'pocket', photoSize)
  // The new box was never saved, so there is nothing to delete.
  await boxes.boxDeleted()
  expect(pile.state.bricks).toBe(before)
  expect([...services.requestsOf(PomAddPart), ...services.requestsOf(PomDeletePart)]).toEqual([])
})

test('a new box stays within the photo, and its brick is recognised', async () => {
  const { services, pile, boxes, getEditedBrick } = createBoxStep()
  const edges = () => {
    const { left, top, right, bottom } = getEditedBrick()!.boundingBox
    return [left, top, right, bottom].map((edge) => Number(edge.toFixed(3)))
  }
  boxes.boxAdded(0.05, 0.5, 'pocket', photoSize)
  expect(edges()).toEqual([0, 0.4, 0.15, 0.6])
  // Drags the left edge past the right one, and the bottom edge out of the photo.
  boxes.boxCornerMoved(['left', 'bottom'], 0.35, 0.9)
  boxes.boxReleased()
  expect(edges()).toEqual([0.15, 0.4, 0.35, 1])
  boxes.boxMoved(2, -2)
  expect(edges()).toEqual([0.8, 0, 1, 0.6])
  const id = getEditedBrick()!.partId
  await boxes.boxConfirmed(photoSize)
  expect(services.requestsOf(PomAddPart)).toMatchObject([{ bbox_id: id, scan_id: 'pocket' }])
  expect(pile.state.bricks.map(({ partId }) => partId)).toEqual(['large', 'small', id])
})
