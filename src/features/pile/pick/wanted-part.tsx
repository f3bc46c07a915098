import type { CatalogPart } from '../../../core/models/catalog-part'
import { AppImage, CountMark, FrostedBox } from '../../../design-system'
import { brickName, useText } from '../../../l10n'
import styles from './pick.module.css'

/** The part that is missing, always in sight while something else is looked for in its place. */
export function WantedPart({ part, found }: { part: CatalogPart; found: number }) {
  const t = useText()
  return (
    <FrostedBox className={styles.wanted}>
      <AppImage
        src={part.imageUrl}
        alt={`${brickName(t, part.name)}, ${t('Missing')}`}
        width={88}
        height={88}
      />
      <CountMark count={found} target={part.quantity} />
    </FrostedBox>
  )
}
