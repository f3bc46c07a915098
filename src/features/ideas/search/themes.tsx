import type { LoadedBloc } from '../../../core/loaded-bloc'
import { useNavigator } from '../../../core/navigation/navigator'
import { AppImage, Grid, Loaded, Pressable } from '../../../design-system'
import { catalogueName, useText } from '../../../l10n'
import type { CatalogTheme } from './api'
import styles from './themes.module.css'

/** Themes of official sets, shown until the user types something. */
export function Themes({ themes }: { themes: LoadedBloc<readonly CatalogTheme[]> }) {
  const t = useText()
  const navigator = useNavigator()
  return (
    <Loaded of={themes} placeholder={<ThemesSkeleton />}>
      {(loadedThemes) => (
        <Grid columns={2} gap={8} className={styles.themes}>
          {loadedThemes.map(({ id, name, logoUrl, imageUrl }) => (
            <Pressable
              key={id}
              className={styles.theme}
              onClick={() => void navigator.push('/collection_theme', { id, name })}
            >
              <AppImage src={logoUrl} alt={catalogueName(t, name)} className={styles.logo} />
              <AppImage src={imageUrl} alt="" className={styles.picture} />
            </Pressable>
          ))}
        </Grid>
      )}
    </Loaded>
  )
}

function ThemesSkeleton() {
  const t = useText()
  return (
    <Grid columns={2} gap={8} className={styles.themes}>
      {Array.from({ length: 20 }, (_, cell) => (
        <div key={cell} className={styles.theme} role={cell ? undefined : 'status'} aria-label={t('Loading')}>
          <i className={styles.logo} />
          <i className={styles.picture} />
        </div>
      ))}
    </Grid>
  )
}
