import { useCallback, useEffect } from 'react'
import type { PuzzleCollection } from '../../../core/models/puzzle'
import { EmptyState, PagedList } from '../../../design-system'
import { useText } from '../../../l10n'
import { PuzzleAlbumRow } from '../../puzzles'
import type { ProfileContentBloc } from './content-bloc'
import styles from './puzzle-albums.module.css'

/** The puzzles that a user has solved, deck by deck. */
export function PuzzleAlbums({ content }: { content: ProfileContentBloc }) {
  const t = useText()
  useEffect(() => void content.puzzlesSeen(), [content])
  const { isOwn } = content
  const draw = useCallback(
    (album: PuzzleCollection) => <PuzzleAlbumRow album={album} isOwn={isOwn} />,
    [isOwn],
  )
  return (
    <PagedList
      list={content.albums}
      itemHeight={240}
      gap={24}
      empty={
        isOwn && (
          <EmptyState
            icon="card-deck"
            text={t('Puzzles are unique little games\nthat you can find through Quick Play')}
            className={styles.nothing}
          />
        )
      }
    >
      {draw}
    </PagedList>
  )
}
