import type { CatalogPart } from '../../../core/models/catalog-part'
import { useStateHolder } from '../../../core/use-state-of'
import { AppImage, type Close, IconButton, openSheet, TopBar } from '../../../design-system'
import { getText, useText } from '../../../l10n'
import { MyPartsBloc } from '../my-parts/my-parts-bloc'
import { PartsCabinet } from '../my-parts/parts-cabinet'
import { type OnTaken, openPartSheet, type PartPickerServices, useTakenCount } from './part-sheet'
import styles from './pick.module.css'
import { MissingPartBadge } from './missing-part-badge'

interface MissingPartOptions {
  services: PartPickerServices
  /** `quantity`: how many bricks the build needs. `userQuantity`: how many have been replaced so far. */
  part: CatalogPart
  onTaken: OnTaken
}

/** Lets the user replace a missing part with other bricks from their pockets. */
export function openMissingPartSheet(options: MissingPartOptions): Promise<void> {
  return openSheet((close) => <MissingPartSheet {...options} close={close} />, {
    label: getText()('Replace a part'),
    isFullHeight: true,
  })
}

function MissingPartSheet({ services, part, onTaken, close }: MissingPartOptions & { close: Close<void> }) {
  const t = useText()
  const myParts = useStateHolder(
    () => new MyPartsBloc(services, { group: part.categoryGroup, category: part.categoryName }),
  )
  const [takenCount, handleTaken] = useTakenCount(part, onTaken)
  const openReplacement = async (replacement: CatalogPart) => {
    const isDone = await openPartSheet({
      services,
      part: { ...replacement, quantity: part.quantity, userQuantity: takenCount },
      replacedPart: part,
      onTaken: handleTaken,
    })
    if (isDone) close()
  }
  return (
    <div className={styles.sheet}>
      <PartsCabinet parts={myParts} onPartTap={(replacement) => void openReplacement(replacement)}>
        <TopBar
          title={
            <span className={styles.title}>
              <AppImage src={part.imageUrl} alt="" width={32} height={32} />
              {t('Replace a part')}
            </span>
          }
        >
          <IconButton icon="close-m" label={t('Close')} onClick={() => close()} />
        </TopBar>
      </PartsCabinet>
      <MissingPartBadge part={part} takenCount={takenCount} />
    </div>
  )
}
