import { useEffect } from 'react'
import type { CatalogPart } from '../../../core/models/catalog-part'
import { type Close, IconButton, openSheet, PrimaryButton } from '../../../design-system'
import { getText, useText } from '../../../l10n'
import { useStateHolder, useStateOf } from '../../../core/use-state-of'
import { ColourBar } from '../colours/colour-bar'
import { PartHeader } from '../part-page/part-header'
import { PartPageBloc } from '../part-page/part-page-bloc'
import type { MyPartsBloc } from '../my-parts/my-parts-bloc'
import { PocketSections } from '../tiles/pocket-sections'
import styles from './pick.module.css'
import { MissingPartBadge } from './missing-part-badge'
import type { TakenBricks } from './taken-bricks'

export type PartPickerServices = MyPartsBloc['services']

interface PartSheetOptions {
  services: PartPickerServices
  /** `quantity`: how many bricks the build needs. */
  part: CatalogPart
  /** The missing part that the bricks replace. */
  replacedPart?: CatalogPart
  taken: TakenBricks
}

/**
 * Lets the user take the bricks of a part out of their pockets for a build. Returns whether they took enough.
 */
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
  taken,
  close,
}: PartSheetOptions & { close: Close<boolean> }) {
  const t = useText()
  const page = useStateHolder(() => new PartPageBloc(services, part))
  useEffect(() => void page.load(), [page])
  const takenCount = useStateOf(taken, ({ ids }) => ids.size)
  return (
    <div className={styles.sheet}>
      <PartHeader page={page} pickProgress={{ needed: part.quantity, taken: takenCount }}>
        <IconButton icon="close-m" label={t('Close')} onClick={() => close(takenCount >= part.quantity)} />
      </PartHeader>
      <ColourBar page={page} className={styles.colours} />
      <PocketSections page={page} taken={taken} />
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
