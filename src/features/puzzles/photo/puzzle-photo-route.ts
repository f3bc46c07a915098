import { LoadedBloc } from '../../../core/loaded-bloc'
import type { PuzzleCollection, PuzzleItem } from '../../../core/models/puzzle'
import { bindCameraToPage } from '../../../core/navigation/bind-camera-to-page'
import { route } from '../../../core/navigation/route'
import { wait } from '../../../core/wait'
import { CraftPhotoBloc } from '../../photo'
import { fetchPuzzle, fetchPuzzleCollection, savePuzzleSolution } from '../api'
import { PuzzlePhotoPage } from './puzzle-photo-page'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    '/takePuzzlePhotoScreen': { puzzleId: string }
  }
}

/** How long the reveal waits for the picture of the figurine. */
const imageTimeoutMs = 1500

export const puzzlePhotoRoute = route('/takePuzzlePhotoScreen', {
  open: (services, { puzzleId }) => {
    const { api, events, auth } = services
    const photo = new CraftPhotoBloc<PuzzleItem>(services, {
      get key() {
        return `${auth.state.userId} puzzle ${puzzleId}`
      },
      page: { name: '/takePuzzlePhotoScreen', args: { puzzleId } },
      savedSound: 'puzzle-answer-revealed',
      save: async (blob, onUploadProgress) => {
        const puzzle = await savePuzzleSolution(
          api,
          puzzleId,
          { progress: 'solved' },
          { photo: blob, onUploadProgress },
        )
        events.send('PuzzleProgressChanged', { puzzle })
        await Promise.race([preloadImage(puzzle.imageUrl), wait(imageTimeoutMs)])
        return puzzle
      },
      findSaved: async () => (await fetchPuzzle(api, puzzleId)).item,
    })
    bindCameraToPage(photo, '/takePuzzlePhotoScreen', services)
    void photo.opened()
    // Loaded in advance, so that the figurine can move to its album without a delay.
    const album = new LoadedBloc<PuzzleCollection>(events, () => fetchPuzzleCollection(api, puzzleId))
    return { photo, album }
  },
  page: PuzzlePhotoPage,
})

/** Resolves when the image can be shown, or has failed to load. */
async function preloadImage(url: string): Promise<void> {
  const image = new Image()
  image.src = url
  await image.decode().catch(() => {})
}
