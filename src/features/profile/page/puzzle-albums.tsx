import { useCallback, useEffect } from 'react'
import type { PuzzleCollection } from '../../../core/models/puzzle'
import { useStateOf } from '../../../core/use-state-of'
import { EmptyState, PagedList } from '../../../design-system'
import { useText } from '../../../l10n'
import { PuzzleAlbumRow } from '../../puzzles'
import type { ProfileContentBloc } from './content-bloc'
import emptyStyles from './empty-content.module.css'

/** The puzzles that a user has solved, grouped by album. */
export function PuzzleAlbums({ content }: { content: ProfileContentBloc }) {
  const t = useText()
  const isLoaded = useStateOf(content.albums, ({ status }) => status === 'success')
  // Can become true while the albums are visible, if the user has solved a puzzle on another device.
  const hasNewPuzzles = useStateOf(content, ({ data }) => data?.hasNewPuzzles)
  useEffect(() => {
    // Waits for the albums: after `markPuzzlesViewed`, the server no longer tells which puzzles are new.
    if (isLoaded && hasNewPuzzles) void content.markPuzzlesViewed()
  }, [content, isLoaded, hasNewPuzzles])
  const { isOwn } = content
  const renderAlbum = useCallback(
    (album: PuzzleCollection) => <PuzzleAlbumRow album={album} isOwn={isOwn} />,
    [isOwn],
  )
  return (
    <PagedList
      list={content.albums}
      itemHeight={420}
      empty={
        isOwn && (
          <EmptyState
            icon="card-deck"
            text={t('Puzzles are unique little games\nthat you can find through Quick Play')}
            className={emptyStyles.state}
          />
        )
      }
    >
      {renderAlbum}
    </PagedList>
  )
}
