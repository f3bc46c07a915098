import type { Topic } from '../topic'

/** SQL that notes a photo of a user as soon as its row names it no more, whoever has changed that and with what program. */
const noteLost = (table: string, column: string) => {
  const isPhoto = `(old.${column} glob 'photos/*' or old.${column} glob 'scans/*')`
  const note = `begin insert or ignore into lost_photos values (old.${column}); end;`
  return `create trigger ${table}_lost_photo after delete on ${table} when ${isPhoto} ${note}
  create trigger ${table}_changed_photo after update of ${column} on ${table}
    when ${isPhoto} and old.${column} is not new.${column} ${note}`
}

export const media: Topic = {
  name: 'media',
  migrations: [
    {
      day: '2027-01-01',
      sql: `create table lost_photos (photo text primary key) strict, without rowid;
  ${noteLost('scans', 'photo')}
  ${noteLost('solutions', 'photo')}
  ${noteLost('users', 'picture')}
  ${noteLost('designs', 'picture')}
  ${noteLost('posts', 'picture')}`,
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
