import { GraphQLError } from 'graphql'
import { hasIdentity } from '../../auth/accounts'
import { world } from '../../bricks/world'
import type { Context } from '../../context'
import { badInput, notFound } from '../../graphql/errors'
import { readUploadedPhoto } from '../../media/pictures'
import { saveUserPhoto } from '../../media/user-photos'
import type { MutationUpdate_User_ProfileArgs } from '../../schema.generated'
import type { Database } from '../../store/database'

export interface Profile {
  readonly username: string
  /** Two letters, such as "US". */
  readonly country: string | null
  readonly picture: string | null
  /** Whether the user has chosen the username. Otherwise the server has generated it. */
  readonly has_own_name: number
  readonly is_barred: number
}

const namePattern = /^[a-z0-9_.]{1,30}$/i
const countryPattern = /^[a-z]{2}$/i
/** Usernames that would give a profile the same address as one of the server's pages. */
const reservedNames = ['.', '..', 'about', 'classes', 'errors', 'eula', 'push', 'submit', 'survey']

export function readProfile(db: Database, id: string): Profile {
  const found = db.get<Profile>(
    'select username, country, picture, has_own_name, is_barred from users where id = ?',
    id,
  )
  if (!found) throw notFound('This user')
  return found
}

/**
 * Finds a user by id or username; "" counts as null. Old usernames work, too, if they were generated. The id
 * of a merged user finds the remaining user, so the result may differ from `id`.
 */
export function findUser(
  db: Database,
  id: string | null | undefined,
  username: string | null | undefined,
): string | null {
  const name = username ?? ''
  const found = id
    ? db.get<{ id: string }>('select id from users where id = ?', id)?.id
    : findUserByName(db, name)
  if (found) return found
  // `old_names` also contains the ids of merged users.
  return db.get<{ id: string }>('select user_id id from old_names where name = ?', id || name)?.id ?? null
}

function findUserByName(db: Database, name: string): string | undefined {
  return db.get<{ id: string }>('select id from users where username = ?', name)?.id
}

/**
 * Whether the user has not signed in with a provider. Returns false for built-in users, who have no account.
 */
export function isAnonymous(db: Database, id: string): boolean {
  return !hasIdentity(db, id) && !!db.get('select 1 from accounts where user_id = ?', id)
}

/** SQL that checks whether the user `?1` has saved anything that would be deleted with their account. */
const hasSavedAnythingSql = `select 1 where ${[
  'scans where user_id',
  'posts where author_id',
  'designs where author_id',
  'favourites where user_id',
  'owned_sets where user_id',
  'building_progress where user_id',
  'solutions where user_id',
  'likes where user_id',
  'follows where follower_id',
]
  .map((own) => `exists (select 1 from ${own} = ?1)`)
  .join(' or ')}`

/**
 * Whether the user has a generated username. Returns false for anonymous users who have saved anything, so
 * that the app lets them delete their account.
 */
export function isDefaultUser(db: Database, id: string): boolean {
  return !readProfile(db, id).has_own_name && !(isAnonymous(db, id) && db.get(hasSavedAnythingSql, id))
}

export function assertNotBarred({ db, userId }: Context): void {
  if (readProfile(db, userId).is_barred)
    throw new GraphQLError('This user is barred from publishing', { extensions: { code: 'FORBIDDEN' } })
}

/** Always returns the same picture for the same user. */
export function avatarOf(id: string): string {
  const { avatars } = world()
  return avatars[Number(id.slice(-6)) % avatars.length]!
}

/**
 * Saves the country of the device, which the app sends at every start. Never replaces the country that the
 * user has chosen.
 */
export function saveCountryIfUnset({ db, userId }: Context, code: string | null | undefined): void {
  if (code && countryPattern.test(code))
    db.run('update users set country = ? where id = ? and country is null', code.toUpperCase(), userId)
}

/** Saves either all changes or, if one of them is invalid, none. */
export async function updateProfile(
  context: Context,
  changes: MutationUpdate_User_ProfileArgs,
): Promise<void> {
  const { db, pictures } = context
  const { username, country_code: country, profile_picture: photo } = changes
  if (username != null) validateUsername(context, username)
  if (country != null && !countryPattern.test(country)) throw badInput('A country has two letters')
  if (changes.validate_only) return
  if (username != null || photo) assertNotBarred(context)

  const picture = photo ? await saveUserPhoto(context, readUploadedPhoto(context, photo)) : null
  const { userId } = context
  // Another user may have taken the name while the photo was saved.
  if (username != null) validateUsername(context, username)
  const oldPicture = readProfile(db, userId).picture
  db.transaction(() => {
    if (photo != null) db.run('update users set picture = ? where id = ?', picture, userId)
    if (country != null) db.run('update users set country = ? where id = ?', country.toUpperCase(), userId)
    if (username != null)
      db.run('update users set username = ?, has_own_name = 1 where id = ?', username, userId)
  })
  if (photo != null && oldPicture) await pictures.removePhoto(oldPicture)
}

function validateUsername({ db, userId }: Context, name: string): void {
  if (!namePattern.test(name) || !/[a-z_.]/i.test(name))
    throw badInput('A user name has up to 30 letters, digits, dots and underscores, and not only digits')
  const owner = findUserByName(db, name)
  if (reservedNames.includes(name.toLowerCase()) || (owner && owner !== userId))
    throw badInput(`The name ${name} already exists`)
}
