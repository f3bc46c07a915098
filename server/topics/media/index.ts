import type { Topic } from '../topic'

/**
 * SQL for triggers that add a user's photo to `lost_photos` as soon as its row is deleted or refers to
 * another photo, even if another program has changed the row.
 */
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
      // Photos of scans keep their original size, because `POMScanPart.crop` is in pixels of that size.
      main_image: (path, { width }, { pictures, origin }) =>
        pictures.getSizedPicture(origin, path, path.startsWith('scans/') ? null : width),
      image_preview: (path, { width }, { pictures, origin }) => pictures.getSizedPicture(origin, path, width),
    },
  },
}
