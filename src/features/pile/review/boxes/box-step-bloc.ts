import { isEqual } from '../../../../core/is-equal'
import { areaOf, type Box, type Brick } from '../../../../core/models/brick'
import { StateHolder } from '../../../../core/state-holder'
import type { PhotoSize } from '../../../../design-system'
import { squareCrop } from '../../../../design-system/photo-crop/crop'
import type { EditableBricks } from '../../bricks/editable-bricks'

interface BoxStepState {
  /** The brick whose box is being edited. The box in `pile` doesn't change until the user confirms. */
  readonly editedBrick: Brick | null
}

export type Corner = readonly [horizontal: 'left' | 'right', vertical: 'top' | 'bottom']

/** Width and height of a new box, in pixels of the photo. */
const newBoxSidePx = 200
/**
 * Minimum width of a new box as a share of the photo's width. Otherwise the box would be too small to touch
 * in a large photo.
 */
const minNewBoxShare = 0.12

/** Edits the boxes around the bricks in a photo, one at a time. A box is saved when the user confirms it. */
export class BoxStepBloc extends StateHolder<BoxStepState> {
  constructor(private readonly pile: EditableBricks) {
    super({ editedBrick: null })
  }

  /**
   * While a box is being edited, a tap outside confirms the changes. Otherwise, a tap selects the smallest
   * box below the finger. `x` and `y` are fractions of the photo.
   */
  async photoTapped(x: number, y: number, photoSize: PhotoSize): Promise<void> {
    const { editedBrick } = this.state
    if (editedBrick)
      return containsPoint(editedBrick.boundingBox, x, y) ? undefined : this.boxConfirmed(photoSize)
    const [smallest] = this.pile.state.bricks
      .filter(
        ({ boundingBox, partId }) =>
          containsPoint(boundingBox, x, y) && !this.pile.state.recognising.has(partId),
      )
      .toSorted((a, b) => areaOf(a.boundingBox) - areaOf(b.boundingBox))
    this.emit({ editedBrick: smallest ?? null })
  }

  /** Called when a box is selected with the keyboard or a screen reader. */
  boxChosen(brick: Brick): void {
    if (!this.state.editedBrick) this.emit({ editedBrick: brick })
  }

  boxAdded(x: number, y: number, scanId: string, photoSize: PhotoSize): void {
    if (this.state.editedBrick) return
    const sidePx = Math.max(newBoxSidePx, photoSize.width * minNewBoxShare)
    const halfWidth = sidePx / photoSize.width / 2
    const halfHeight = sidePx / photoSize.height / 2
    const boundingBox = normaliseBox({
      left: x - halfWidth,
      right: x + halfWidth,
      top: y - halfHeight,
      bottom: y + halfHeight,
    })
    this.emit({
      editedBrick: {
        partId: crypto.randomUUID(),
        scanId,
        boundingBox,
        crop: squareCrop(boundingBox, photoSize.width, photoSize.height),
        partNum: '',
        partName: '',
        partImage: '',
        partSize: '',
        partCategory: '',
        partGroup: '',
        score: 1,
        isAvailable: true,
        colorName: 'Yellows',
        color: [255, 255, 0],
        isTransparent: false,
        suggest: [],
      },
    })
  }

  /** Moves the edited box. `dx` and `dy` are fractions of the photo, as in `boxCornerMoved`. */
  boxMoved(dx: number, dy: number): void {
    this.#changeBox(({ left, top, right, bottom }) => {
      const limitedX = Math.min(Math.max(dx, -left), 1 - right)
      const limitedY = Math.min(Math.max(dy, -top), 1 - bottom)
      return {
        left: left + limitedX,
        right: right + limitedX,
        top: top + limitedY,
        bottom: bottom + limitedY,
      }
    })
  }

  boxCornerMoved([horizontal, vertical]: Corner, dx: number, dy: number): void {
    this.#changeBox((box) => ({ ...box, [horizontal]: box[horizontal] + dx, [vertical]: box[vertical] + dy }))
  }

  /**
   * Called at the end of a drag. Swaps the edges of the box if a corner was dragged past the opposite one.
   */
  boxReleased(): void {
    this.#changeBox(normaliseBox)
  }

  /** Discards a new box, or the changes to an existing one. */
  boxCancelled(): void {
    this.emit({ editedBrick: null })
  }

  /** Saves the box if it is new or has changed. The server then recognises the brick in it. */
  async boxConfirmed({ width, height }: PhotoSize): Promise<void> {
    const { editedBrick } = this.state
    this.emit({ editedBrick: null })
    if (!editedBrick || isEqual(this.#findSavedBrick(editedBrick)?.boundingBox, editedBrick.boundingBox))
      return
    const boundingBox = normaliseBox(editedBrick.boundingBox)
    await this.pile.saveBox({ ...editedBrick, boundingBox, crop: squareCrop(boundingBox, width, height) })
  }

  async boxDeleted(): Promise<void> {
    const { editedBrick } = this.state
    const savedBrick = editedBrick && this.#findSavedBrick(editedBrick)
    this.emit({ editedBrick: null })
    if (savedBrick) await this.pile.brickDeleted(savedBrick)
  }

  #findSavedBrick({ partId }: Brick): Brick | undefined {
    return this.pile.state.bricks.find((brick) => brick.partId === partId)
  }

  #changeBox(change: (box: Box) => Box): void {
    const { editedBrick } = this.state
    if (editedBrick)
      this.emit({ editedBrick: { ...editedBrick, boundingBox: change(editedBrick.boundingBox) } })
  }
}

function containsPoint({ left, top, right, bottom }: Box, x: number, y: number): boolean {
  return left < x && x < right && top < y && y < bottom
}

function normaliseBox({ left, top, right, bottom }: Box): Box {
  const clamp = (value: number) => Math.min(Math.max(value, 0), 1)
  return {
    left: clamp(Math.min(left, right)),
    right: clamp(Math.max(left, right)),
    top: clamp(Math.min(top, bottom)),
    bottom: clamp(Math.max(top, bottom)),
  }
}
