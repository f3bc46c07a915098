import type { Topic } from '../topic'

/** SQL that notes a photo of a user as soon as its row names it no more, whoever has changed that and with what program. */
const lostPhotoTriggers = (table: string, column: string) => {
  const isUserPhoto = `(old.${column} glob 'photos/*' or old.${column} glob 'scans/*')`
  const addToLostPhotos = `begin insert or ignore into lost_photos values (old.${column}); end;`
  return `create trigger ${table}_lost_photo after delete on ${table} when ${isUserPhoto} ${addToLostPhotos}
  create trigger ${table}_changed_photo after update of ${column} on ${table}
    when ${isUserPhoto} and old.${column} is not new.${column} ${addToLostPhotos}`
}

export const media: Topic = {
  name: 'media',
  migrations: [
    {
      day: '2027-01-01',
      sql: `create table lost_photos (photo text primary key) strict, without rowid;
  ${lostPhotoTriggers('scans', 'photo')}
  ${lostPhotoTriggers('solutions', 'photo')}
  ${lostPhotoTriggers('users', 'picture')}
  ${lostPhotoTriggers('designs', 'picture')}
  ${lostPhotoTriggers('posts', 'picture')}`,
    },
  ],
  resolvers: {
    POMMedia: {
      // Boxes and crops are in the pixels of a scan's photo, so the app needs it as it is.
      main_image: (path, { width }, { pictures, origin }) =>
        pictures.getSizedPicture(origin, path, path.startsWith('scans/') ? null : width),
      image_preview: (path, { width }, { pictures, origin }) => pictures.getSizedPicture(origin, path, width),
    },
  },
}
