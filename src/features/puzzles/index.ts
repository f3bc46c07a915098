export { fetchPuzzleAlbums, viewPuzzleSolutions } from './albums'
export { PuzzleAlbumRow } from './album/puzzle-album-row'
