-- Data of two users, Ada and Ben, in every table of the first version of the server.
insert into users (id, username, created_at, country, has_own_name) values
  ('1', 'ada', '2026-11-01T10:00:00.000Z', 'PT', 1), ('2', 'ben', '2026-11-02T10:00:00.000Z', null, 0);
insert into accounts values
  ('phone', '1', 'a', '2026-11-01T10:00:00.000Z'), ('tablet', '1', 'b', '2026-11-03T10:00:00.000Z'),
  ('left', null, 'c', '2026-11-01T10:00:00.000Z');
insert into identities values ('google', 'ada', '1');
insert into sign_ins values ('state', 'google', 'challenge', 'verifier', 1, 1793527200000);
insert into sign_in_codes values ('hash', 'challenge', 'google', 'ada', 'ada@example.com', 1793527200000);
insert into played_people values ('google', 'ada@example.com', 'ada', 'salt', 'hash');
insert into played_codes values ('hash', 'ada', 'challenge', 'http://127.0.0.1', 1793527200000);

insert into scans values
  ('draft', '1', 'draft', 0, '', '2026-11-05T10:00:00.000Z', null, 'scans/1.jpg', 600, 800, 0, 0, 1, 1, null),
  ('pile', '1', 'current', 0, '', '2026-11-04T10:00:00.000Z', '2026-11-04T10:01:00.000Z', 'scans/2.jpg', 600, 800, 1, 0, 1, 1, null),
  ('pocket', '1', 'pocket', 1, 'Red box', '2026-11-03T10:00:00.000Z', '2026-11-03T10:01:00.000Z', 'scans/3.jpg', 600, 800, 0, 1, 1, 2, 'offer');
insert into scan_parts
  select id, 'brick', 1, '3001', 0.9, 1, 'Reds', '[201,26,9]', 0, 0, '["3001","3002"]', '[0.1,0,0.2,0.1]', '[40,0,128,68]' from scans;
insert into scan_parts values
  ('pocket', 'removed', 2, 'Unknown', 0.5, 0, 'Reds', '[201,26,9]', 0, 1, '[]', '[0.5,0.5,0.6,0.6]', '[300,400,60,80]');
insert into transfers values ('offer', 'preview', '1', null, '2026-11-06T10:00:00.000Z');
insert into monthly_parts values ('2026-11', '2', 12);

insert into favourites values ('1', 'idea', '2026-11-04T11:00:00.000Z');
insert into building_progress values ('1', 'idea', 3, '2026-11-04T12:00:00.000Z');
insert into owned_sets values ('1', 'T-340', 2, '2026-11-04T12:00:00.000Z');
insert into solutions values ('1', 'puzzle', 'solved', '{"TITLE":{}}', 'photos/1.jpg', 1, '2026-11-04T12:00:00.000Z');
insert into designs values ('design', '2', 'Submarine', 'Cars', '', 12, 'photos/2.jpg', '2026-11-04T12:00:00.000Z');
insert into posted_ideas values ('idea', 'Submarine', 'Cars', 12, 'ideas/submarine.webp');
insert into posts values ('post', '2', 'idea', 'photos/3.jpg', '2026-11-04T12:00:00.000Z', 'APPROVED', null);
insert into likes values ('post', '1', '2026-11-04T13:00:00.000Z');
insert into reports values ('1', 'post', 'advertising', '2026-11-04T13:00:00.000Z');
insert into follows values ('1', '2', '2026-11-04T13:00:00.000Z');
insert into blocks values ('2', '1', '2026-11-04T14:00:00.000Z');
insert into activities values ('news', '2', '1', 'USER_CRAFT_LIKE', 'post', '2026-11-04T13:00:00.000Z', 0);
insert into poll_results values ('1', 'start', 'friends', '2026-11-04T13:00:00.000Z');
insert into push_devices values ('device', '1', 'pt', '{"endpoint":"https://push.example"}');
