import type { Topic } from '../topic'
import { isFavourite, toggleFavourite } from './favourites'

export const ideas: Topic = {
  name: 'ideas',
  migrations: [
    `create table favourites (
      user_id text not null references users on delete cascade,
      idea_id text not null,
      added_at text not null,
      primary key (user_id, idea_id)
    ) strict, without rowid;`,
  ],
  resolvers: {
    Mutation: {
      toggle_pom_favorite: (_root, { buildable_id }, context) => ({
        in_favorite: toggleFavourite(context, buildable_id),
      }),
    },
    POMSet: { in_favorite: ({ idea }, _args, context) => isFavourite(context, idea.id) },
  },
}
