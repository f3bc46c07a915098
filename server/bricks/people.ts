import { readData, stableId } from './data'
import { ideaId } from './ideas'

export interface Person {
  /** Digits only. */
  readonly id: string
  readonly username: string
  /** Two letters, such as "US". */
  readonly country: string
  readonly picture: string
  /** User names. */
  readonly follows: readonly string[]
}

/** A person's photo of something built. */
export interface Post {
  readonly id: string
  /** A user name. */
  readonly author: string
  readonly ideaId: string
  readonly picture: string
  readonly hoursAgo: number
  /** User names. */
  readonly likedBy: readonly string[]
  readonly reviewStatus: 'APPROVED' | 'PENDING'
}

export function readPeople(): Person[] {
  return readData<Omit<Person, 'picture'>[]>('people.json').map((person) => ({
    ...person,
    picture: `people/${person.username.replaceAll('.', '-')}.webp`,
  }))
}

/** Faces for people who have not chosen a picture. */
export function readAvatars(): string[] {
  return readData<{ model: string }[]>('avatars.json').map(({ model }) => `avatars/${model}.webp`)
}

interface PostFile {
  /** Also the name of its picture. */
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
