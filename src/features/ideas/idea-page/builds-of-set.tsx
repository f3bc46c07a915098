import type { IdeaItem } from '../../../core/models/idea'
import { AppImage, Pressable } from '../../../design-system'
import { useText } from '../../../l10n'
import styles from './builds-of-set.module.css'

interface BuildsOfSetProps {
  builds: readonly IdeaItem[]
  onTap: (build: IdeaItem) => void
}

/** Other ideas that can be built from the parts of a set. */
export function BuildsOfSet({ builds, onTap }: BuildsOfSetProps) {
  const t = useText()
  if (!builds.length) return null
  return (
    <section className={styles.builds}>
      <h2 className={styles.heading}>
        {t('In this set')} <span className={styles.faint}>{builds.length}</span>
      </h2>
      <ul className={styles.row}>
        {builds.map((build) => (
          <li key={build.id}>
            <Pressable className={styles.build} onClick={() => onTap(build)}>
              <AppImage src={build.imageUrl} alt="" width={124} height={124} />
              <span className={styles.name}>{build.name}</span>
              <span className={styles.count}>{t('bricksCount', { count: build.partCount })}</span>
            </Pressable>
          </li>
        ))}
      </ul>
    </section>
  )
}
