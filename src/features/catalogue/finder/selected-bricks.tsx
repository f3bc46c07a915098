import { useMemo, useState } from 'react'
import type { Brick } from '../../../core/models/brick'
import {
  boxInCrop,
  CropFan,
  BrickHighlight,
  PhotoCrop,
  Pressable,
  usePhotoSize,
  expandCrop,
} from '../../../design-system'
import { useText } from '../../../l10n'
import styles from './selected-bricks.module.css'

/** Margin around an enlarged brick, in pixels of the photo. */
const cropMarginPx = 300

interface SelectedBricksProps {
  photo: string
  bricks: readonly Brick[]
}

/** Shows bricks as they appear in the photo. A tap on a single brick enlarges it with its surroundings. */
export function SelectedBricks({ photo, bricks }: SelectedBricksProps) {
  const [first] = bricks
  if (!first || bricks.length > 1) return <CropFan photo={photo} bricks={bricks} />
  return <SelectedBrick photo={photo} brick={first} />
}

function SelectedBrick({ photo, brick }: { photo: string; brick: Brick }) {
  const t = useText()
  const [isExpanded, setExpanded] = useState(false)
  const { width, height } = usePhotoSize(photo)
  const crop = useMemo(
    () => (isExpanded ? expandCrop(brick.crop, cropMarginPx, width, height) : brick.crop),
    [isExpanded, brick, width, height],
  )
  const highlightedBoxes = useMemo(
    () => [boxInCrop(brick.boundingBox, crop, width, height)],
    [brick, crop, width, height],
  )
  return (
    <Pressable
      className={styles.brick}
      aria-label={t('Photo of your parts')}
      aria-expanded={isExpanded}
      onClick={() => setExpanded(!isExpanded)}
    >
      <PhotoCrop photo={photo} crop={crop} className={styles.crop} />
      {isExpanded && <BrickHighlight variant="outline" boxes={[]} chosen={highlightedBoxes} />}
    </Pressable>
  )
}
