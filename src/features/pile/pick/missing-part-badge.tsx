import type { CatalogPart } from '../../../core/models/catalog-part'
import { AppImage, ProgressMark, FrostedBox } from '../../../design-system'
import { catalogueName, useText } from '../../../l10n'
import styles from './pick.module.css'

/** Shows which part is missing while the user looks for replacements, and how many they have taken. */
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
