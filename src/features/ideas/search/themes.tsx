import { useStateOf } from '../../../core/use-state-of'
import { AppImage, ErrorState, Grid } from '../../../design-system'
import { useText } from '../../../l10n'
import type { IdeasSearchBloc } from './search-bloc'
import styles from './themes.module.css'

/** The themes of official sets, to look through before anything is typed. */
export function Themes({ search }: { search: IdeasSearchBloc }) {
  const t = useText()
  const { themes, themesStatus: status } = useStateOf(search)
  if (status === 'error') return <ErrorState onRetry={() => void search.retry()} />
  return (
    <Grid columns={2} gap={8} className={styles.themes}>
      {status === 'success'
        ? themes.map(({ id, name, logoUrl, imageUrl }) => (
            <figure key={id} className={styles.theme}>
              <AppImage src={logoUrl} alt={name} className={styles.logo} />
              <AppImage src={imageUrl} alt="" className={styles.picture} />
            </figure>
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
