import { useStateOf } from '../../../core/use-state-of'
import { ErrorState, PartTile, showToast } from '../../../design-system'
import { useText } from '../../../l10n'
import { partLabel, partName } from '../../ideas'
import type { InstructionsBloc } from '../instructions-bloc'
import { isPickedManually, partsOfPage, takenOnPage } from '../page-parts'
import { PickedParts } from './picked-parts'
import styles from './parts.module.css'
import type { PocketPicker } from './pocket-picker'

export interface InstructionPartsProps {
  instructions: InstructionsBloc
  pocketPicker: PocketPicker
}

/** Shows the parts that the page needs: first those that the user has, then the missing ones. */
export function InstructionPartsStrip({ instructions, pocketPicker }: InstructionPartsProps) {
  const t = useText()
  const { found, missing } = useStateOf(instructions, partsOfPage)
  const taken = useStateOf(instructions, takenOnPage)
  const selected = useStateOf(instructions, ({ selectedPartNumber }) => selectedPartNumber)
  const hasPhoto = useStateOf(instructions, ({ scanPhoto }) => scanPhoto !== null)
  const isFromPockets = useStateOf(instructions, ({ partsSource }) => partsSource === 'multiscan')
  const isManual = useStateOf(instructions, isPickedManually)
  const hasFailed = useStateOf(instructions, ({ partsStatus }) => partsStatus === 'error')

  if (isManual) return <PickedParts instructions={instructions} pocketPicker={pocketPicker} />
  return (
    <div className={styles.strip}>
      {hasFailed && <ErrorState compact onRetry={() => void instructions.userPartsRequested()} />}
      {found.map((part) => {
        const takenIds = taken[part.partNumber]?.picked ?? []
        const count = takenIds.length
        return (
          <PartTile
            key={part.partNumber}
            name={partLabel(t, part)}
            picture={part.imageUrl}
            otherPictures={part.otherColours?.map(({ imageUrl }) => imageUrl)}
            caption={isFromPockets ? `${count}/${part.quantity}` : `×${part.quantity}`}
            chosen={part.partNumber === selected}
            done={isFromPockets && count >= part.quantity}
            onTap={() => {
              if (isFromPockets) void pocketPicker.pickPart(part, takenIds)
              else if (hasPhoto) instructions.instructionPartSelected(part.partNumber)
              else showToast(partLabel(t, part))
            }}
          />
        )
      })}
      {missing.map((part) => {
        const takenIds = taken[part.partNumber]?.replaced.map(({ id }) => id) ?? []
        const isReplaced = isFromPockets && takenIds.length >= part.quantity
        return (
          <PartTile
            key={`missing ${part.partNumber}`}
            name={isReplaced ? partLabel(t, part) : `${partLabel(t, part)}, ${t('Missing')}`}
            picture={part.imageUrl}
            otherPictures={part.otherColours?.map(({ imageUrl }) => imageUrl)}
            caption={`×${part.quantity}`}
            missing={!isReplaced}
            done={isReplaced}
            onTap={() => {
              if (isFromPockets) void pocketPicker.pickReplacement(part, takenIds)
              else showToast(`${partName(t, part)} · ${t('Missing')}`)
            }}
          />
        )
      })}
    </div>
  )
}
