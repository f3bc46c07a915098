export const migrations = [
  `-- kind: 'draft' until the user saves the scan, 'current' for the quick-play scan, 'pocket' for a pocket.
  -- kept_at: when the user saved the scan.
  create table scans (
    id text primary key,
    user_id text not null references users on delete cascade,
    kind text not null,
    number integer not null,
    name text not null,
    created_at text not null,
    kept_at text,
    photo text not null,
    photo_width integer not null,
    photo_height integer not null,
    is_demo integer not null,
    verified_parts integer not null default 0,
    -- Numbers of bricks, updated after every change. total_parts leaves out removed bricks.
    total_parts integer not null default 0,
    all_parts integer not null default 0,
    -- Id of the transfer while the scan is offered to another user.
    export_id text
  ) strict;
  create index scans_by_user on scans (user_id, kind);
  create index scans_by_export on scans (export_id) where export_id is not null;

  -- Boxes, colours and suggestions are JSON lists, because no query filters by them.
  create table scan_parts (
    scan_id text not null references scans on delete cascade,
    id text not null,
    position integer not null,
    part_num text not null,
    score real not null,
    is_available integer not null default 1,
    color_name text not null,
    color text not null,
    is_transparent integer not null,
    is_print integer not null default 0,
    suggested text not null,
    bbox text not null,
    crop text not null,
    primary key (scan_id, id)
  ) strict;
  create index scan_parts_by_number on scan_parts (scan_id, part_num, is_available);`,
  {
    day: '2027-01-01',
    sql: `-- account_id: the phone that took the photo. Each phone of a user has its own draft.
    -- scans_sent: number of photos that the phone has sent, so that only the newest one becomes a draft.
    alter table scans add column account_id text references accounts on delete set null;
    create index scans_by_account on scans (account_id) where account_id is not null;
    alter table accounts add column scans_sent integer not null default 0;`,
  },
  {
    day: '2027-01-01',
    sql: `-- moved_to: the account that replaced this one when the user signed in on the phone.
    alter table accounts add column moved_to text references accounts on delete set null;
    create index moved_accounts on accounts (moved_to) where moved_to is not null;`,
  },
  {
    day: '2027-01-02',
    sql: `-- Left and right wedge plates had each other's number. The last three parts were merged with others.
    create temp table renumbered_parts (old text primary key, new text not null) strict;
    insert into renumbered_parts values
      ('43722', '43723'), ('43723', '43722'), ('41769', '41770'), ('41770', '41769'),
      ('2817', '10247'), ('32556', '6558'), ('47905', '87087');
    -- This update changes nothing, but gives the bricks a new version, so that phones load them again.
    update scans set number = number where id in (
      select scan_id from scan_parts where part_num in (select old from renumbered_parts)
    );
    update scan_parts set part_num = (select new from renumbered_parts where old = part_num)
      where part_num in (select old from renumbered_parts);
    update scan_parts set suggested = (
      select json_group_array(number) from (
        select coalesce(new, value) as number from json_each(suggested)
        left join renumbered_parts on old = value group by 1 order by min(key)
      )
    ) where exists (select 1 from json_each(suggested) join renumbered_parts on old = value);
    drop table renumbered_parts;`,
  },
]
