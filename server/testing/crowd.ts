import { randomUUID } from 'node:crypto'
import { world } from '../bricks/world'
import type { Database } from '../store/database'

export const crowd = { users: 10_000, posts: 100_000, likesOfPost: 5, followsOfUser: 10 }

/** Every hundredth post is by the first user, who is followed by a tenth of all users. */
const popularPostInterval = 100

/** Adds users with posts, likes and followers directly to the database. Returns the id of the first user. */
export function addCrowd(db: Database): string {
  const ideas = [...world().ideas.values()].filter(({ secret }) => !secret)
  const start = Date.now() - crowd.posts * 60_000
  const dateOf = (minute: number) => new Date(start + minute * 60_000).toISOString()
  const idOf = (number: number) => String(3e9 + (number % crowd.users))
  const follow = (follower: number, followed: number) =>
    db.run(
      'insert or ignore into follows (follower_id, followed_id, followed_at) values (?, ?, ?)',
      idOf(follower),
      idOf(followed),
      dateOf(follower),
    )
  db.transaction(() => {
    for (let user = 0; user < crowd.users; user++)
      db.run(
        'insert into users (id, username, created_at) values (?, ?, ?)',
        idOf(user),
        `crowd.${user}`,
        dateOf(0),
      )
    const month = new Date().toISOString().slice(0, 7)
    for (let user = 0; user < crowd.users; user++)
      db.run(
        'insert into monthly_parts (month, user_id, parts) values (?, ?, ?)',
        month,
        idOf(user),
        (user % 500) + 1,
      )
    for (let user = 1; user < crowd.users; user++) {
      for (let other = 1; other <= crowd.followsOfUser; other++) follow(user, user + other * 37)
      if (user % 10 === 0) follow(user, 0)
    }
    for (let post = 0; post < crowd.posts; post++) {
      const id = randomUUID()
      const { id: ideaId, picture } = ideas[post % ideas.length]!
      db.run(
        "insert into posts (id, author_id, idea_id, picture, posted_at, status) values (?, ?, ?, ?, ?, 'APPROVED')",
        id,
        idOf(post % popularPostInterval ? post : 0),
        ideaId,
        picture,
        dateOf(post),
      )
      for (let like = 1; like <= crowd.likesOfPost; like++)
        db.run(
          'insert into likes (post_id, user_id, liked_at) values (?, ?, ?)',
          id,
          idOf(post + like * 11),
          dateOf(post),
        )
    }
  })
  return idOf(0)
}
