import { personId, world } from '../../bricks/world'
import { badInput } from '../../graphql/errors'
import type { Topic } from '../topic'
import { activityFeed, countUnviewed, markAllViewed, type Activity } from './activity'
import { findBlockedName, findVisibleUser } from './blocks'
import { followers, followings, isFollowing, toggleFollow } from './follows'
import { leaderboard } from './leaderboard'
import { mergeUsers } from './merge'
import {
  avatarOf,
  isAnonymous,
  isDefaultUser,
  saveCountryIfUnset,
  readProfile,
  updateProfile,
} from './profile'

const maxPollLength = 2000
/** Sufficient for the largest profile picture in the app. */
const pictureWidth = 384

const activityFields = {
  activity_key: ({ key }: Activity) => key,
  viewed: ({ isViewed }: Activity) => !!isViewed,
  occurred_at: ({ happenedAt }: Activity) => happenedAt,
}

export const people: Topic = {
  name: 'people',
  migrations: [
    `-- parts_a_day: number of parts that a built-in user adds to the leaderboard each day; 0 for all others.
    alter table users add column country text;
    alter table users add column picture text;
    alter table users add column has_own_name integer not null default 0;
    alter table users add column is_barred integer not null default 0;
    alter table users add column parts_a_day integer not null default 0;
    create index steady_users on users (parts_a_day) where parts_a_day > 0;
    create index pockets_by_time on scans (kept_at) where kind = 'pocket';
    create table follows (
      follower_id text not null references users on delete cascade,
      followed_id text not null references users on delete cascade,
      followed_at text not null,
      primary key (follower_id, followed_id)
    ) strict, without rowid;
    create index follows_by_time on follows (follower_id, followed_at, followed_id);
    create index followers_by_time on follows (followed_id, followed_at, follower_id);
    create table activities (
      id text primary key,
      user_id text not null references users on delete cascade,
      actor_id text not null references users on delete cascade,
      key text not null,
      subject text not null,
      happened_at text not null,
      is_viewed integer not null default 0,
      unique (actor_id, key, subject)
    ) strict;
    create index activities_by_time on activities (user_id, happened_at, id);
    create index unviewed_activities on activities (user_id) where not is_viewed;
    create table poll_results (
      user_id text not null references users on delete cascade,
      source text not null,
      result text not null,
      saved_at text not null,
      primary key (user_id, source)
    ) strict, without rowid;`,
    `-- Number of parts in the pockets that a user has saved in a month, so that the leaderboard
    -- doesn't have to add up all scans.
    create table monthly_parts (
      month text not null,
      user_id text not null references users on delete cascade,
      parts integer not null,
      primary key (user_id, month)
    ) strict, without rowid;
    create index monthly_ranks on monthly_parts (month, parts desc, user_id);
    drop index pockets_by_time;
    insert into monthly_parts select substr(kept_at, 1, 7), user_id, sum(total_parts) from scans
      where kind = 'pocket' and kept_at is not null group by 1, 2;
    create trigger pocket_came after update of user_id, kind, total_parts on scans
      when new.kind = 'pocket' and new.kept_at is not null begin
      delete from monthly_parts where month = substr(new.kept_at, 1, 7) and user_id = new.user_id;
      insert into monthly_parts select substr(new.kept_at, 1, 7), new.user_id, sum(total_parts) from scans
        where user_id = new.user_id and kind = 'pocket' and substr(kept_at, 1, 7) = substr(new.kept_at, 1, 7);
    end;
    create trigger pocket_left after update of user_id on scans
      when old.kind = 'pocket' and old.user_id <> new.user_id begin
      update monthly_parts set parts = parts - old.total_parts
        where month = substr(old.kept_at, 1, 7) and user_id = old.user_id;
    end;
    create trigger pocket_went after delete on scans when old.kind = 'pocket' begin
      update monthly_parts set parts = parts - old.total_parts
        where month = substr(old.kept_at, 1, 7) and user_id = old.user_id;
    end;`,
    {
      day: '2027-01-01',
      sql: `-- Links to a profile contain the username. An old name leads to the user until another user takes it.
        create table old_names (
          name text primary key collate nocase,
          user_id text not null references users on delete cascade
        ) strict, without rowid;
        create index old_names_of_user on old_names (user_id);
        create trigger name_came after insert on users begin
          delete from old_names where name = new.username;
        end;
        create trigger name_changed after update of username on users when old.username <> new.username begin
          delete from old_names where name = new.username;
          insert into old_names (name, user_id) values (old.username, old.id);
        end;`,
    },
    {
      day: '2027-01-01',
      sql: `-- Ids of built-in people and posts that were deleted here. An update must not add them again.
        create table unwanted (id text primary key) strict, without rowid;
        create trigger person_went after delete on users when old.parts_a_day > 0 begin
          insert or ignore into unwanted values (old.id);
        end;
        create trigger post_went after delete on posts when old.picture glob 'posts/*' begin
          insert or ignore into unwanted values (old.id);
        end;`,
    },
    {
      day: '2027-01-02',
      sql: `-- Only generated names stay in old_names: one that the user has chosen may be their real name.
        drop trigger name_changed;
        delete from old_names where name not glob 'builder[0-9]*';
        create trigger name_changed after update of username on users when old.username <> new.username begin
          delete from old_names where name = new.username;
          insert into old_names (name, user_id) select old.username, old.id where not old.has_own_name;
        end;`,
    },
    {
      day: '2027-01-02',
      sql: `-- Adds and subtracts single pockets. Adding up all pockets after each change would take minutes for users
        -- with thousands of them.
        drop trigger pocket_came;
        drop trigger pocket_left;
        create trigger pocket_changed after update of user_id, kind, kept_at, total_parts on scans begin
          update monthly_parts set parts = parts - old.total_parts
            where old.kind = 'pocket' and month = substr(old.kept_at, 1, 7) and user_id = old.user_id;
          insert into monthly_parts select substr(new.kept_at, 1, 7), new.user_id, 0
            where new.kind = 'pocket' and new.kept_at is not null and not exists (
              select 1 from monthly_parts where month = substr(new.kept_at, 1, 7) and user_id = new.user_id);
          update monthly_parts set parts = parts + new.total_parts
            where new.kind = 'pocket' and month = substr(new.kept_at, 1, 7) and user_id = new.user_id;
        end;`,
    },
  ],

  photosSql: 'select picture photo from users where picture is not null',

  seed(db, now) {
    const { people } = world()
    for (const { id, username, country, picture } of people)
      db.run(
        `insert into users (id, username, country, picture, has_own_name, parts_a_day, created_at)
         select ?1, ?, ?, ?, 1, ?, ? where ?1 not in (select id from unwanted)
         on conflict do update set picture = excluded.picture where id = excluded.id`,
        id,
        username,
        country,
        picture,
        1 + ((Number(id) * 37) % 20), // bricks per day: from 1 to 20, and always the same for a user
        now.toISOString(),
      )
    for (const { id, follows } of people)
      for (const username of follows)
        db.run(
          `insert or ignore into follows (follower_id, followed_id, followed_at)
           select follower.id, followed.id, ? from users follower, users followed
           where follower.id = ? and followed.id = ?`,
          now.toISOString(),
          id,
          personId(username),
        )
  },

  resolvers: {
    Query: {
      user: (_root, _args, { userId }) => userId,
      public_user: (_root, { id, username }, context) => findVisibleUser(context, id, username),
      blocked_username: (_root, { id, username }, context) => findBlockedName(context, id, username),
      user_following: (_root, args, context) => followings(context, args.user_id, args),
      user_followers: (_root, args, context) => followers(context, args.user_id, args),
      rbr_activity_feed: (_root, args, context) => activityFeed(context, args),
      scan_leaderboard: (_root, args, context) => leaderboard(context, args),
    },

    Mutation: {
      get_or_create_user: (_root, { country_code }, context) => {
        saveCountryIfUnset(context, country_code)
        return { user: context.userId }
      },
      update_user_profile: async (_root, changes, context) => {
        await updateProfile(context, changes)
        return { user: context.userId }
      },
      toggle_follow_user: (_root, { user_id }, context) => ({ user: toggleFollow(context, user_id) }),
      bulk_view_craft_likes: (_root, _args, context) => {
        markAllViewed(context)
        return { user: context.userId }
      },
      merge_profiles: (_root, { from_user_token, to_user_token }, context) => {
        const { accounts, db, language } = context
        const [from, to] = [from_user_token, to_user_token].map((token) =>
          accounts.getOrCreateUser(accounts.verifyToken(token)),
        ) as [string, string]
        const pocket = from === to ? null : mergeUsers(db, from, to, language)
        return { target_user: { id: to, merged: pocket === null ? null : String(pocket) } }
      },
      delete_account: async (_root, _args, { db, userId, photos }) => {
        db.run('delete from users where id = ?', userId)
        await photos.removeUnreferenced()
        return { success: true }
      },
      save_poll_result: (_root, { poll_result, poll_source }, { db, userId, now }) => {
        if (poll_result.length > maxPollLength || !isJson(poll_result))
          throw badInput('The poll result is too long or no JSON')
        db.run(
          'insert or replace into poll_results (user_id, source, result, saved_at) values (?, ?, ?, ?)',
          userId,
          poll_source ?? 'FTUE_V1',
          poll_result,
          now().toISOString(),
        )
        return { success: true }
      },
    },

    User: {
      id: (id) => id,
      username: (id, _args, { db }) => readProfile(db, id).username,
      country_code: (id, _args, { db }) => readProfile(db, id).country ?? 'US',
      is_current_user: (id, _args, { userId }) => id === userId,
      is_default_user: (id, _args, { db }) => isDefaultUser(db, id),
      is_anonymous: (id, _args, { db }) => isAnonymous(db, id),
      is_blocked: (id, _args, { db }) => !!readProfile(db, id).is_barred,
      is_follower: (id, _args, { db, userId }) => isFollowing(db, id, userId),
      is_following: (id, _args, { db, userId }) => isFollowing(db, userId, id),
      profile_picture: (id, _args, { db, pictures, origin }) => {
        const { picture } = readProfile(db, id)
        return picture ? pictures.getSizedPicture(origin, picture, pictureWidth) : null
      },
      avatar_image: (id, _args, { pictures, origin }) =>
        pictures.getSizedPicture(origin, avatarOf(id), pictureWidth),
      can_publish: (id, _args, { db, userId }) => (id === userId ? !readProfile(db, id).is_barred : null),
      unviewed_notifications_count: (id, _args, context) =>
        id === context.userId ? countUnviewed(context) : null,
    },

    POMActivityBase: {
      __resolveType: ({ key }) =>
        key === 'USER_FOLLOWING' ? 'POMFollowNotification' : 'POMLikeNotification',
    },
    POMFollowNotification: { ...activityFields, follower: ({ actor }) => actor },
    POMLikeNotification: { ...activityFields, user: ({ actor }) => actor },
  },
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text)
    return true
  } catch {
    return false
  }
}
