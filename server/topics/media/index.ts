import type { Topic } from '../topic'

export const media: Topic = {
  name: 'media',
  resolvers: {
    POMMedia: {
      main_image: (path, { width }, { pictures, origin }) => pictures.sized(origin, path, width),
      image_preview: (path, { width }, { pictures, origin }) => pictures.sized(origin, path, width),
    },
  },
}
