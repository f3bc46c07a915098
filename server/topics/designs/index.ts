import { pageOf } from '../../graphql/paging'
import type { Topic } from '../topic'
import { designsOf } from './design'

/** What users designed themselves and submitted. */
export const designs: Topic = {
  name: 'designs',
  migrations: [
    `create table designs (
      id text primary key,
      author_id text not null references users on delete cascade,
      title text not null,
      genre text not null,
      notes text not null,
      part_count integer not null,
      picture text not null,
      submitted_at text not null
    ) strict;
    create index designs_by_author on designs (author_id, submitted_at);
    create trigger forget_design after delete on designs begin
      delete from posts where idea_id = old.id;
      delete from favourites where idea_id = old.id;
    end;`,
    // Photos that others took of a design are theirs.
    `drop trigger forget_design;
    create trigger forget_design after delete on designs begin
      delete from favourites where idea_id = old.id;
    end;`,
  ],
  photos: 'select picture photo from designs',
  resolvers: {
    User: {
      rbr_mocs: (id, args, { db }) => {
        const page = pageOf(args, `designs/${id}`, designsOf(db, id))
        return { ...page, edges: page.edges.map((idea) => ({ idea })) }
      },
    },
  },
}
