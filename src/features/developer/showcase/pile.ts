import photo from '../../../../server/bricks/samples/02.jpg'
import { height, pieces, width } from '../../../../server/bricks/samples/02.json'

/** Photo of a small pile, with the boxes of its bricks. */
export const pile = { photo, width, height, boxes: pieces.map(({ box }) => box) }
