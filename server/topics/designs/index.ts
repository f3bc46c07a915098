import { paginateArray } from '../../graphql/paging'
import type { Topic } from '../topic'
import { deleteDesign, designsOf, reportDesign } from './design'

/** Ideas that users have designed and submitted. */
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
    // Deleting a design no longer deletes its posts, which may be by other users.
    `drop trigger forget_design;
    create trigger forget_design after delete on designs begin
      delete from favourites where idea_id = old.id;
    end;`,
    {
      day: '2027-01-01',
      sql: `create table design_reports (
          user_id text not null references users on delete cascade,
          design_id text not null references designs on delete cascade,
          reason text not null,
          reported_at text not null,
          primary key (user_id, design_id)
        ) strict, without rowid;
        create index design_reports_by_design on design_reports (design_id);`,
    },
    {
      day: '2027-01-01',
      sql: `alter table designs add column sent_hash text;
        create unique index designs_by_hash on designs (author_id, sent_hash);`,
    },
  ],
  photosSql: 'select picture photo from designs',
  resolvers: {
    Mutation: {
      delete_idea: async (_root, { buildable_id }, context) => {
        await deleteDesign(context, buildable_id)
        return { success: true }
      },
      report_idea: (_root, { buildable_id, report_reason }, context) => {
        reportDesign(context, buildable_id, report_reason)
        return { success: true }
      },
    },
    User: {
      rbr_mocs: (id, args, context) => {
        const page = paginateArray(args, `designs/${id}`, designsOf(context, id))
        return { ...page, edges: page.edges.map((idea) => ({ idea })) }
      },
    },
  },
}
