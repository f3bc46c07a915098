import type { Topic } from '../topic'

export const media: Topic = {
  name: 'media',
  resolvers: {
    POMMedia: {
      // Boxes and crops are in the pixels of a scan's photo, so the app needs it as it is.
      main_image: (path, { width }, { pictures, origin }) =>
        pictures.sized(origin, path, path.startsWith('scans/') ? null : width),
      image_preview: (path, { width }, { pictures, origin }) => pictures.sized(origin, path, width),
    },
  },
}
