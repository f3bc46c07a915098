import { personId, world } from '../../bricks/world'
import { readUploadedPhoto } from '../../media/pictures'
import type { Topic } from '../topic'
import { blockUser } from '../people/blocks'
import { ideaOfPost, savePostedIdea } from './idea'
import {
  addPost,
  deletePost,
  findPost,
  mediaFeed,
  newestOwnPost,
  postsOfIdea,
  postsOfUser,
  reportPost,
  toggleLike,
} from './post'
import { reportReasons } from './reports'

export const posts: Topic = {
  name: 'posts',
  migrations: [
    `create table posts (
      id text primary key,
      author_id text not null references users on delete cascade,
      idea_id text not null,
      picture text not null,
      posted_at text not null,
      status text not null
    ) strict;
    create index posts_by_time on posts (posted_at, id);
    create index posts_by_author on posts (author_id, posted_at, id);
    create index posts_by_idea on posts (idea_id, posted_at, id);
    create index waiting_posts on posts (posted_at) where status = 'PENDING';
    create table likes (
      post_id text not null references posts on delete cascade,
      user_id text not null references users on delete cascade,
      liked_at text not null,
      primary key (post_id, user_id)
    ) strict, without rowid;
    create index likes_by_user on likes (user_id);
    create trigger forget_likes after delete on posts begin
      delete from activities where key = 'USER_CRAFT_LIKE' and subject = old.id;
    end;
    create index activities_by_subject on activities (subject);
    create table reports (
      user_id text not null references users on delete cascade,
      post_id text not null references posts on delete cascade,
      reason text not null,
      reported_at text not null,
      primary key (user_id, post_id)
    ) strict, without rowid;
    create index reports_by_post on reports (post_id);
    create table blocks (
      user_id text not null references users on delete cascade,
      blocked_id text not null references users on delete cascade,
      blocked_at text not null,
      primary key (user_id, blocked_id)
    ) strict, without rowid;
    create index blocks_by_blocked on blocks (blocked_id);`,
    `drop index waiting_posts;
    create index withheld_posts on posts (status) where status not in ('APPROVED', 'PENDING');
    alter table posts add column photo_hash text;
    create unique index posts_by_photo on posts (author_id, idea_id, photo_hash);
    -- What a post shows of its idea after the idea was deleted.
    create table posted_ideas (
      id text primary key,
      title text not null,
      genre text not null,
      part_count integer not null,
      picture text not null
    ) strict;
    insert into posted_ideas select id, title, genre, part_count, picture from designs
      where id in (select idea_id from posts);`,
    // The photo of a submitted idea is deleted with the idea, so its posts must not refer to that photo.
    { day: '2027-01-01', sql: "update posted_ideas set picture = '' where picture like 'photos/%';" },
    // The title of a submitted idea is deleted with the last post that shows it.
    {
      day: '2027-01-03',
      sql: `create trigger forget_posted_idea after delete on posts
          when not exists (select 1 from posts where idea_id = old.idea_id) begin
          delete from posted_ideas where id = old.idea_id;
        end;
        delete from posted_ideas where id not in (select idea_id from posts);`,
    },
  ],

  photosSql: 'select picture photo from posts',

  seed(db, now) {
    for (const post of world().posts) {
      savePostedIdea(db, world().ideas.get(post.ideaId)!)
      const postedAt = new Date(now.getTime() - post.hoursAgo * 3_600_000).toISOString()
      db.run(
        `insert into posts (id, author_id, idea_id, picture, posted_at, status)
         select ?1, id, ?, ?, ?, ? from users where id = ? and ?1 not in (select id from unwanted)
         on conflict do update set picture = excluded.picture`,
        post.id,
        post.ideaId,
        post.picture,
        postedAt,
        post.reviewStatus,
        personId(post.author),
      )
      for (const username of post.likedBy)
        db.run(
          `insert or ignore into likes (post_id, user_id, liked_at)
           select posts.id, users.id, posts.posted_at from posts, users where posts.id = ? and users.id = ?`,
          post.id,
          personId(username),
        )
    }
  },

  resolvers: {
    Query: {
      media_feed: (_root, args, context) => mediaFeed(context, args),
      crafts_by_buildable: (_root, args, context) => postsOfIdea(context, args.buildable_id, args),
      user_craft: (_root, { craft_id }, context) => findPost(context, craft_id) ?? null,
      user_buildable_craft: (_root, { buildable_id, photo_hash }, context) =>
        newestOwnPost(context, buildable_id, photo_hash) ?? null,
      abuse_report_tags: () => ({
        tag_list: Object.entries(reportReasons).map(([name, texts]) => ({
          name,
          lang_mapping: Object.entries(texts).map(([lang_code, text]) => ({ lang_code, text })),
        })),
      }),
    },

    Mutation: {
      save_pom_user_craft: async (_root, { buildable_id, image }, context) => ({
        craft: await addPost(context, buildable_id, readUploadedPhoto(context, image)),
      }),
      delete_pom_user_craft: async (_root, { craft_id }, context) => ({
        deleted: await deletePost(context, craft_id),
      }),
      toggle_pom_craft_like: (_root, { user_craft_id }, context) => ({
        liked: toggleLike(context, user_craft_id),
      }),
      report_craft: (_root, { craft_id, report_reason }, context) => {
        reportPost(context, craft_id, report_reason)
        return { success: true }
      },
      block_user: (_root, { user_id }, context) => {
        blockUser(context, user_id)
        return { success: true }
      },
    },

    POMUserCraft: {
      created_at: ({ postedAt }) => postedAt,
      like_count: ({ id }, _args, { db }) =>
        db.get<{ count: number }>('select count(*) count from likes where post_id = ?', id)!.count,
      is_liked: ({ id }, _args, { db, userId }) =>
        !!db.get('select 1 from likes where post_id = ? and user_id = ?', id, userId),
      themes: (post, _args, context) => [ideaOfPost(context, post).genre],
      preview_url: ({ id }, _args, { origin }) => `${origin}/posts/${id}`,
      review_status: ({ status }) => status,
      media: ({ picture }) => picture,
      buildable: (post, _args, context) => ({ idea: ideaOfPost(context, post) }),
    },

    POMLikeNotification: {
      craft: ({ subject }, _args, context) => findPost(context, subject)!,
    },

    User: {
      rbr_crafts: (id, args, context) => postsOfUser(context, id, args),
    },
  },
}
