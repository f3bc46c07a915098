import { readData, stableId } from './data'
import { ideaId } from './ideas'

/** A built-in user, so that the community isn't empty at first. */
export interface Person {
  /** Consists of digits only. */
  readonly id: string
  readonly username: string
  /** Two-letter country code, such as "US". */
  readonly country: string
  readonly picture: string
  /** Usernames of the people that this person follows. */
  readonly follows: readonly string[]
}

/** A photo of a built model that a person has published. */
export interface Post {
  readonly id: string
  /** Username of the author. */
  readonly author: string
  readonly ideaId: string
  readonly picture: string
  /** Age of the post when the server adds it to the database. */
  readonly hoursAgo: number
  /** Usernames of the people who like the post. */
  readonly likedBy: readonly string[]
  readonly reviewStatus: 'APPROVED' | 'PENDING'
}

export function readPeople(): Person[] {
  return readData<Omit<Person, 'picture'>[]>('people.json').map((person) => ({
    ...person,
    picture: `people/${person.username.replaceAll('.', '-')}.webp`,
  }))
}

/** Returns the pictures for users who have no profile picture. */
export function readAvatars(): string[] {
  return readData<{ model: string }[]>('avatars.json').map(({ model }) => `avatars/${model}.webp`)
}

interface PostFile {
  /** Id of the post, and name of its picture file. Ends with the scene in the picture, such as "-lawn". */
  id: string
  author: string
  idea: string
  hoursAgo: number
  likedBy: string[]
  pending?: boolean
}

export function readPosts(): Post[] {
  return readData<PostFile[]>('posts.json').map(({ id, author, idea, hoursAgo, likedBy, pending }) => ({
    id: stableId(`post/${id}`),
    author,
    ideaId: ideaId(idea),
    picture: `posts/${id}.webp`,
    hoursAgo,
    likedBy,
    reviewStatus: pending ? 'PENDING' : 'APPROVED',
  }))
}
