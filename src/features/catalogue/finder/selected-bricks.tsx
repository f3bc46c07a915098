import { useMemo, useState } from 'react'
import type { PilePart } from '../../../core/models/pile-part'
import {
  boxInCrop,
  CropFan,
  PartHighlight,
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
  parts: readonly PilePart[]
}

/** Shows bricks as they appear in the photo. A tap on a single brick enlarges it with its surroundings. */
export function SelectedBricks({ photo, parts }: SelectedBricksProps) {
  const [first] = parts
  if (!first || parts.length > 1) return <CropFan photo={photo} parts={parts} />
  return <SelectedBrick photo={photo} part={first} />
}

function SelectedBrick({ photo, part }: { photo: string; part: PilePart }) {
  const t = useText()
  const [isExpanded, setExpanded] = useState(false)
  const { width, height } = usePhotoSize(photo)
  const crop = useMemo(
    () => (isExpanded ? expandCrop(part.crop, cropMarginPx, width, height) : part.crop),
    [isExpanded, part, width, height],
  )
  const highlightedBoxes = useMemo(
    () => [boxInCrop(part.boundingBox, crop, width, height)],
    [part, crop, width, height],
  )
  return (
    <Pressable
      className={styles.brick}
      aria-label={t('Photo of your parts')}
      aria-expanded={isExpanded}
      onClick={() => setExpanded(!isExpanded)}
    >
      <PhotoCrop photo={photo} crop={crop} className={styles.crop} />
      {isExpanded && <PartHighlight variant="outline" boxes={[]} chosen={highlightedBoxes} />}
    </Pressable>
  )
}
