import type { CatalogPart } from '../../../core/models/catalog-part'
import { useStateHolder, useStateOf } from '../../../core/use-state-of'
import { AppImage, type Close, IconButton, openSheet, TopBar } from '../../../design-system'
import { getText, useText } from '../../../l10n'
import { MyPartsBloc } from '../my-parts/my-parts-bloc'
import { PartsCabinet } from '../my-parts/parts-cabinet'
import { openPartSheet, type PartPickerServices } from './part-sheet'
import styles from './pick.module.css'
import { MissingPartBadge } from './missing-part-badge'
import type { TakenBricks } from './taken-bricks'

interface MissingPartOptions {
  services: PartPickerServices
  /** `quantity`: how many bricks the build needs. */
  part: CatalogPart
  /** The bricks taken in place of the part. */
  taken: TakenBricks
}

/** Lets the user replace a missing part with other bricks from their pockets. */
export function openMissingPartSheet(options: MissingPartOptions): Promise<void> {
  return openSheet((close) => <MissingPartSheet {...options} close={close} />, {
    label: getText()('Replace a part'),
    isFullHeight: true,
  })
}

function MissingPartSheet({ services, part, taken, close }: MissingPartOptions & { close: Close<void> }) {
  const t = useText()
  const myParts = useStateHolder(
    () => new MyPartsBloc(services, { group: part.categoryGroup, category: part.categoryName }),
  )
  const takenCount = useStateOf(taken, ({ ids }) => ids.size)
  const openReplacement = async (replacement: CatalogPart) => {
    const isDone = await openPartSheet({
      services,
      part: { ...replacement, quantity: part.quantity },
      replacedPart: part,
      taken,
    })
    if (isDone) close()
  }
  return (
    <div className={styles.sheet}>
      <PartsCabinet
        parts={myParts}
        taken={taken}
        onPartTap={(replacement) => void openReplacement(replacement)}
      >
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
