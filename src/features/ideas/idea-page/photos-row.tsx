import type { IdeaSummary } from '../../../core/models/idea'
import { useNavigator } from '../../../core/navigation/navigator'
import { useStateOf } from '../../../core/use-state-of'
import { AppImage, ErrorState, Icon, Pressable } from '../../../design-system'
import { useText } from '../../../l10n'
import { type IdeaPageBloc, previewPhotoCount } from './idea-page-bloc'
import styles from './photos-row.module.css'

/** From this number of photos on, the row is wider than the screen and has a button to see all of them. */
const minPhotosForSeeAll = 4
/**
 * With 14 photos (`previewPhotoCount`) the row is full. Then only this many photos get a cell of their own,
 * and the others share the last cell, as a mosaic.
 */
const photosBeforeMosaic = 10

/** Photos of the finished idea, and a button to add one. */
export function PhotosRow({ page, idea }: { page: IdeaPageBloc; idea: IdeaSummary }) {
  const t = useText()
  const navigator = useNavigator()
  const { items: photos, totalCount, status } = useStateOf(page.photos)

  if (status === 'error' && !photos.length)
    return <ErrorState compact onRetry={() => void page.photos.retry()} />

  const hasMosaic = photos.length >= previewPhotoCount
  const takePhoto = () => {
    const { id: ideaId, name: ideaName, imageUrl: ideaImageUrl } = idea
    const report = page.analytics.photoProperties()
    void navigator.push('/takeCraftPhotoScreen', { ideaId, ideaName, ideaImageUrl, report })
  }
  const openAll = () => void navigator.push('/ideas_crafts_screen', { ideaId: idea.id, idea })
  const heading = (
    <h2>
      {t('Photos')} {totalCount > 0 && <span className={styles.faint}>{totalCount}</span>}
    </h2>
  )

  return (
    <section className={styles.photos}>
      {photos.length >= minPhotosForSeeAll ? (
        <Pressable className={styles.heading} onClick={openAll}>
          {heading}
          <span className={styles.all}>
            {t('See all')}
            <Icon name="arrow-right-s" />
          </span>
        </Pressable>
      ) : (
        <div className={styles.heading}>{heading}</div>
      )}
      <ul className={styles.row}>
        <li>
          <Pressable className={styles.cell} onClick={takePhoto}>
            <span className={styles.own}>
              <Icon name="camera-m-maxi" size={32} />
            </span>
            <span className={styles.author}>{t('Add photo')}</span>
          </Pressable>
        </li>
        {photos.slice(0, hasMosaic ? photosBeforeMosaic : undefined).map((post) => (
          <li key={post.id}>
            <Pressable
              className={styles.cell}
              onClick={() => void navigator.push('/photoDetailedScreen', { id: post.id, post })}
            >
              <AppImage src={post.imageUrl} alt="" fit="cover" placeholder className={styles.photo} />
              <span className={styles.author}>@{post.author?.username}</span>
            </Pressable>
          </li>
        ))}
        {hasMosaic && (
          <li>
            <Pressable className={styles.cell} onClick={openAll}>
              <span className={styles.mosaic}>
                {photos.slice(photosBeforeMosaic).map(({ id, imageUrl }) => (
                  <AppImage key={id} src={imageUrl} alt="" fit="cover" placeholder />
                ))}
              </span>
              <span className={styles.author}>{t('More...')}</span>
            </Pressable>
          </li>
        )}
      </ul>
    </section>
  )
}
