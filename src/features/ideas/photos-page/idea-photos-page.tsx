import { useRef } from 'react'
import type { IdeaItem } from '../../../core/models/idea'
import type { UserCraft } from '../../../core/models/user-craft'
import { useNavigator } from '../../../core/navigation/navigator'
import { useStateOf } from '../../../core/use-state-of'
import {
  AppImage,
  EmptyState,
  IconButton,
  Loaded,
  PagedList,
  Pressable,
  PrimaryButton,
} from '../../../design-system'
import { useText } from '../../../l10n'
import { openLinkShareSheet } from '../../share'
import { CollapsingTitleBar } from '../idea-page/head/collapsing-title-bar'
import { ideaShareLink } from '../idea-share-link'
import type { IdeaPhotosBloc } from './idea-photos-bloc'
import styles from './idea-photos-page.module.css'

export function IdeaPhotosPage({ page }: { page: IdeaPhotosBloc }) {
  const t = useText()
  const navigator = useNavigator()
  const idea = useStateOf(page, ({ data }) => data)
  const count = useStateOf(page.photos, ({ totalCount }) => totalCount)
  const titleRef = useRef<HTMLHeadingElement>(null)
  const takePhoto = ({ id: ideaId, name: ideaName, imageUrl: ideaImageUrl }: IdeaItem) =>
    void navigator.push('/takeCraftPhotoScreen', { ideaId, ideaName, ideaImageUrl })

  return (
    <div data-testid="ideasPhotosScreen">
      <CollapsingTitleBar name={idea?.name} titleRef={titleRef} isLoaded={!!idea}>
        <IconButton
          icon="share-m"
          size={32}
          label={t('Share')}
          onClick={() => idea && void openLinkShareSheet(ideaShareLink(idea, t('by'), page.link))}
        />
      </CollapsingTitleBar>
      <Loaded of={page} goneText={t('This idea is no longer here')}>
        {(loadedIdea) => (
          <>
            <div className={styles.idea}>
              <AppImage src={loadedIdea.imageUrl} alt="" width={160} height={102} />
              <h1 ref={titleRef} className={styles.name}>
                {loadedIdea.name}
              </h1>
              <p className={styles.count}>{count > 0 && t('photosCount', { count })}</p>
            </div>
            <div className={styles.photos}>
              <PagedList
                list={page.photos}
                columns={2}
                gap={7}
                itemHeight={220}
                empty={
                  <EmptyState
                    icon="camera-xl"
                    text={t('No photos yet. Be the first!')}
                    action={
                      <PrimaryButton size="s" onClick={() => takePhoto(loadedIdea)}>
                        {t('Add photo')}
                      </PrimaryButton>
                    }
                  />
                }
              >
                {renderPhoto}
              </PagedList>
            </div>
          </>
        )}
      </Loaded>
    </div>
  )
}

const renderPhoto = (photo: UserCraft) => <Photo photo={photo} />

function Photo({ photo }: { photo: UserCraft }) {
  const navigator = useNavigator()
  return (
    <Pressable
      className={styles.photo}
      onClick={() => void navigator.push('/photoDetailedScreen', { id: photo.id, post: photo })}
    >
      <AppImage src={photo.imageUrl} alt="" fit="cover" placeholder />
      <span className={styles.author}>@{photo.author?.username}</span>
    </Pressable>
  )
}
