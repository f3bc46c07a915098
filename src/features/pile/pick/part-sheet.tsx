import { useCallback, useEffect, useState } from 'react'
import type { CatalogPart } from '../../../core/models/catalog-part'
import type { PilePart } from '../../../core/models/pile-part'
import { type Close, IconButton, openSheet, PrimaryButton } from '../../../design-system'
import { getText, useText } from '../../../l10n'
import { useHolder } from '../../../core/use-state-of'
import { ColourBar } from '../colours/colour-bar'
import { PartHeader } from '../part-page/part-header'
import { PartPageBloc } from '../part-page/part-page-bloc'
import type { MyPartsBloc } from '../my-parts/my-parts-bloc'
import { PocketSections } from '../tiles/pocket-sections'
import styles from './pick.module.css'
import { MissingPartBadge } from './missing-part-badge'

/** A brick was taken out of its pocket for the build, or put back. */
export type OnTaken = (brick: PilePart, isTaken: boolean) => void

export type PartPickerServices = MyPartsBloc['services']

interface PartSheetOptions {
  services: PartPickerServices
  /** `quantity` is what the build needs, `userQuantity` what was taken for it by now. */
  part: CatalogPart
  /** The part whose place it takes. */
  replacedPart?: CatalogPart
  onTaken: OnTaken
}

/** Shows in which pockets a part lies, and lets the user take bricks out for a build. Gives whether all are there. */
export function openPartSheet(options: PartSheetOptions): Promise<boolean | undefined> {
  return openSheet<boolean>((close) => <PartSheet {...options} close={close} />, {
    label: getText()('pickPieces', { count: options.part.quantity }),
    isFullHeight: true,
  })
}

function PartSheet({
  services,
  part,
  replacedPart,
  onTaken,
  close,
}: PartSheetOptions & { close: Close<boolean> }) {
  const t = useText()
  const page = useHolder(() => new PartPageBloc(services, part))
  useEffect(() => void page.load(), [page])
  const [takenCount, handleTaken] = useTakenCount(part, onTaken)
  return (
    <div className={styles.sheet}>
      <PartHeader page={page} pickProgress={{ needed: part.quantity, taken: takenCount }}>
        <IconButton icon="close-m" label={t('Close')} onClick={() => close(takenCount >= part.quantity)} />
      </PartHeader>
      <ColourBar page={page} className={styles.colours} />
      <PocketSections page={page} onTaken={handleTaken} />
      {replacedPart && <MissingPartBadge part={replacedPart} takenCount={takenCount} />}
      {!replacedPart && takenCount >= part.quantity && (
        <div className={styles.done}>
          <PrimaryButton wide onClick={() => close(true)}>
            {t('Done')}
          </PrimaryButton>
        </div>
      )}
    </div>
  )
}

/** How many bricks stand for a part by now, and what to call when one is taken or put back. */
export function useTakenCount(
  part: CatalogPart,
  onTaken: OnTaken,
): readonly [takenCount: number, handleTaken: OnTaken] {
  const [takenCount, setTakenCount] = useState(part.userQuantity)
  const handleTaken = useCallback<OnTaken>(
    (brick, isTaken) => {
      setTakenCount((before) => Math.max(0, before + (isTaken ? 1 : -1)))
      onTaken(brick, isTaken)
    },
    [onTaken],
  )
  return [takenCount, handleTaken]
}
