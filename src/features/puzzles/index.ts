export { fetchPuzzleAlbums, viewPuzzleSolutions } from './albums'
export { PuzzleAlbumRow } from './album/puzzle-album-row'
export { PuzzleCardSheet } from './album/puzzle-card-sheet'
