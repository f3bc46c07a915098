import type { CatalogPart } from '../../../core/models/catalog-part'
import { AppImage, ProgressMark, FrostedBox } from '../../../design-system'
import { catalogueName, useText } from '../../../l10n'
import styles from './pick.module.css'

/** The part that is missing, always in sight while something else is looked for in its place. */
export function MissingPartBadge({ part, takenCount }: { part: CatalogPart; takenCount: number }) {
  const t = useText()
  return (
    <FrostedBox className={styles.missingPart}>
      <AppImage
        src={part.imageUrl}
        alt={`${catalogueName(t, part.name)}, ${t('Missing')}`}
        width={88}
        height={88}
      />
      <ProgressMark count={takenCount} target={part.quantity} />
    </FrostedBox>
  )
}
