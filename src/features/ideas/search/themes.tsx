import { useNavigator } from '../../../core/navigation/navigator'
import { useStateOf } from '../../../core/use-state-of'
import { AppImage, ErrorState, Grid, Pressable } from '../../../design-system'
import { useText } from '../../../l10n'
import type { IdeasSearchBloc } from './search-bloc'
import styles from './themes.module.css'

/** The themes of official sets, to look through before anything is typed. */
export function Themes({ search }: { search: IdeasSearchBloc }) {
  const t = useText()
  const navigator = useNavigator()
  const { themes, themesStatus: status } = useStateOf(search)
  if (status === 'error') return <ErrorState onRetry={() => void search.retry()} />
  return (
    <Grid columns={2} gap={8} className={styles.themes}>
      {status === 'success'
        ? themes.map(({ id, name, logoUrl, imageUrl }) => (
            <Pressable
              key={id}
              className={styles.theme}
              aria-label={name}
              onClick={() => void navigator.push('/collection_theme', { id, name })}
            >
              <AppImage src={logoUrl} alt="" className={styles.logo} />
              <AppImage src={imageUrl} alt="" className={styles.picture} />
            </Pressable>
          ))
        : Array.from({ length: 20 }, (_, cell) => (
            <div
              key={cell}
              className={styles.theme}
              role={cell ? undefined : 'status'}
              aria-label={t('Loading')}
            >
              <i className={styles.logo} />
              <i className={styles.picture} />
            </div>
          ))}
    </Grid>
  )
}
