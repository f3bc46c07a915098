import type { Box, PilePart } from '../../../../core/models/pile-part'
import { StateHolder } from '../../../../core/state-holder'
import { squareCrop } from '../../../../design-system/photo-crop/crop'
import type { PileParts } from '../../parts/pile-parts'

interface BoxStepState {
  /** The brick whose box is being changed, with the box as it is drawn now. The pile keeps its own until then. */
  readonly editedPart: PilePart | null
}

export interface PhotoSize {
  readonly width: number
  readonly height: number
}

export type Corner = readonly [side: 'left' | 'right', end: 'top' | 'bottom']

/** A new box is a square: so many pixels of the photo, but never less of its width than a finger can hold. */
const newBoxSide = 200
const minNewBoxShare = 0.12

/** Draws boxes on the photo of a pile: one at a time, saved once it is confirmed. */
export class BoxStepBloc extends StateHolder<BoxStepState> {
  constructor(private readonly pile: PileParts) {
    super({ editedPart: null })
  }

  /**
   * A tap outside the chosen box confirms it. Else the smallest box below the finger is chosen. In fractions of the
   * photo.
   */
  async photoTapped(x: number, y: number, photo: PhotoSize): Promise<void> {
    const { editedPart } = this.state
    if (editedPart) return containsPoint(editedPart.boundingBox, x, y) ? undefined : this.boxConfirmed(photo)
    const [smallest] = this.pile.state.parts
      .filter(
        ({ boundingBox, partId }) =>
          containsPoint(boundingBox, x, y) && !this.pile.state.recognising.has(partId),
      )
      .toSorted((one, other) => areaOf(one.boundingBox) - areaOf(other.boundingBox))
    this.emit({ editedPart: smallest ?? null })
  }

  /** For those who move from box to box with keys. */
  boxChosen(part: PilePart): void {
    if (!this.state.editedPart) this.emit({ editedPart: part })
  }

  boxAdded(x: number, y: number, scanId: string, photo: PhotoSize): void {
    if (this.state.editedPart) return
    const side = Math.max(newBoxSide, photo.width * minNewBoxShare)
    const across = side / photo.width / 2
    const down = side / photo.height / 2
    const boundingBox = normaliseBox({ left: x - across, right: x + across, top: y - down, bottom: y + down })
    this.emit({
      editedPart: {
        partId: crypto.randomUUID(),
        scanId,
        boundingBox,
        crop: squareCrop(boundingBox, photo.width, photo.height),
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

  /** In fractions of the photo, like the one below. */
  boxMoved(dx: number, dy: number): void {
    this.#reshape(({ left, top, right, bottom }) => {
      const across = Math.min(Math.max(dx, -left), 1 - right)
      const down = Math.min(Math.max(dy, -top), 1 - bottom)
      return { left: left + across, right: right + across, top: top + down, bottom: bottom + down }
    })
  }

  boxCornerMoved([side, end]: Corner, dx: number, dy: number): void {
    this.#reshape((box) => ({ ...box, [side]: box[side] + dx, [end]: box[end] + dy }))
  }

  /** A corner that was drawn over the other leaves a proper box all the same. */
  boxReleased(): void {
    this.#reshape(normaliseBox)
  }

  /** The photo is as it was before. */
  boxCancelled(): void {
    this.emit({ editedPart: null })
  }

  /** Has the server look at the box, if it is another than before. */
  async boxConfirmed({ width, height }: PhotoSize): Promise<void> {
    const { editedPart } = this.state
    this.emit({ editedPart: null })
    if (!editedPart || this.#before(editedPart)?.boundingBox === editedPart.boundingBox) return
    const boundingBox = normaliseBox(editedPart.boundingBox)
    await this.pile.saveBox({ ...editedPart, boundingBox, crop: squareCrop(boundingBox, width, height) })
  }

  async boxDeleted(): Promise<void> {
    const { editedPart } = this.state
    const before = editedPart && this.#before(editedPart)
    this.emit({ editedPart: null })
    if (before) await this.pile.partDeleted(before)
  }

  #before({ partId }: PilePart): PilePart | undefined {
    return this.pile.state.parts.find((part) => part.partId === partId)
  }

  #reshape(change: (box: Box) => Box): void {
    const { editedPart } = this.state
    if (editedPart) this.emit({ editedPart: { ...editedPart, boundingBox: change(editedPart.boundingBox) } })
  }
}

function containsPoint({ left, top, right, bottom }: Box, x: number, y: number): boolean {
  return left < x && x < right && top < y && y < bottom
}

function areaOf({ left, top, right, bottom }: Box): number {
  return (right - left) * (bottom - top)
}

function normaliseBox({ left, top, right, bottom }: Box): Box {
  const within = (value: number) => Math.min(Math.max(value, 0), 1)
  return {
    left: within(Math.min(left, right)),
    right: within(Math.max(left, right)),
    top: within(Math.min(top, bottom)),
    bottom: within(Math.max(top, bottom)),
  }
}
