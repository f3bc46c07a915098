import type { CatalogPart } from '../../../core/models/catalog-part'
import { useStateOf } from '../../../core/use-state-of'
import {
  AppImage,
  Cell,
  Icon,
  MessageBlock,
  openActionMenu,
  PartTile,
  Pressable,
} from '../../../design-system'
import { getText, useText } from '../../../l10n'
import { partLabel, partName } from '../../ideas'
import { takenOnPage } from '../page-parts'
import { openPartsPicker } from './parts-picker'
import type { InstructionPartsProps } from './parts-strip'
import styles from './parts.module.css'

/**
 * Parts that the user has picked from their pockets for this page. Shown if the instructions don't list the
 * parts of each page.
 */
export function PickedParts({ instructions, pocketPicker }: InstructionPartsProps) {
  const t = useText()
  const taken = useStateOf(instructions, takenOnPage)
  const parts = useStateOf(instructions, ({ idea }) => idea?.parts ?? [])

  const add = () => {
    instructions.analytics.partsPickerShown(instructions.state)
    void openPartsPicker({ instructions, pocketPicker })
  }
  const open = async (part: CatalogPart, count: number) => {
    const isRemoved = await openPickedPartMenu(part, count)
    if (isRemoved) await instructions.instructionPartCleared(part.partNumber)
  }

  return (
    <div className={styles.strip}>
      {Object.keys(taken)
        .sort()
        .map((partNumber) => {
          const part = parts.find((ideaPart) => ideaPart.partNumber === partNumber)
          const count = taken[partNumber]!.picked.length
          return (
            part && (
              <PartTile
                key={partNumber}
                name={partLabel(t, part)}
                picture={part.imageUrl}
                caption={`×${count}`}
                done
                onTap={() => void open(part, count)}
              />
            )
          )
        })}
      <Pressable className={styles.add} aria-label={t('Parts of a build')} onClick={add}>
        <Icon name="plus-m" size={24} colour="var(--icon)" />
      </Pressable>
    </div>
  )
}

/** Resolves to true if the user wants to remove the part from the page. */
function openPickedPartMenu(part: CatalogPart, count: number): Promise<boolean | undefined> {
  const t = getText()
  return openActionMenu<boolean>(
    (close) => (
      <Cell icon="rotate-left-m" onClick={() => close(true)}>
        {t('Remove parts')}
      </Cell>
    ),
    {
      label: partName(t, part),
      header: (
        <MessageBlock
          picture={<AppImage src={part.imageUrl} alt="" width={80} height={80} />}
          title={partName(t, part)}
          text={`×${count} ${part.partNumber}`}
        />
      ),
    },
  )
}
