import * as v from 'valibot'
import { HttpError } from '../../http/errors'
import type { Route } from '../../http/router'
import { TimeSlicedTask } from '../../time-sliced-task'
import { toApiScan } from '../scans/scan'
import type { Topic } from '../topic'
import { layouts, PartList, type ExportedBrick } from './part-list'
import { acceptTransfer, cancelTransfer, findOfferedScans, offerScans, findPreviewId } from './transfer'

/** Part numbers which say that an object in the photo is no brick. */
const nonPartNumbers = ['not_part', 'other_part', 'trash_bbox']

/** In a POST request, the body contains the ids of the scans, because hundreds are too long for an address. */
const scanIdsSchema = v.array(v.string())
/** Enough for the ids of 10,000 scans. */
const maxBodyBytes = 400_000

const partListRoute: Route = {
  path: '/pom-partlist-export/:layout',
  handle: async (request, { accounts, db }, { layout: name }) => {
    const user = accounts.getOrCreateUser(accounts.authenticate(request.headers.get('authorization')))
    const layout = Object.hasOwn(layouts, name!) && layouts[name!]
    if (!layout) throw new HttpError(404, 'NOT_FOUND', 'There is no such layout')
    const ids = new Set(
      request.method === 'POST'
        ? request.readJson(scanIdsSchema)
        : new URL(request.url).searchParams.getAll('scan_id'),
    )
    if (!ids.size) throw new HttpError(400, 'BAD_USER_INPUT', 'No scans are chosen')

    const list = new PartList(layout)
    const task = new TimeSlicedTask({ address: request.address, account: user })
    for (const id of ids) {
      // Reading hundreds of pockets at once would block other requests.
      while (task.isSliceOver) await task.nextSlice()
      if (!db.get('select 1 from scans where id = ? and user_id = ?', id, user))
        throw new HttpError(404, 'NOT_FOUND', 'This scan does not exist')
      const bricks = db.all<ExportedBrick>(
        `select scans.number scan_number, scans.name scan_name, scans.created_at scan_date,
           part_num, color, color_name, is_transparent
         from scans join scan_parts on scan_id = scans.id
         where scans.id = ? and is_available = 1 and part_num not in (select value from json_each(?))
         order by part_num, color_name`,
        id,
        JSON.stringify(nonPartNumbers),
      )
      for (const brick of bricks) list.add(brick)
    }
    return new Response(String(list), {
      headers: {
        'Content-Type': 'text/csv; charset=utf-8',
        'Content-Disposition': `attachment; filename="${layout.fileName}"`,
        'Cache-Control': 'no-store',
      },
    })
  },
}

export const transfers: Topic = {
  name: 'transfers',
  migrations: [
    `create table transfers (
      id text primary key,
      preview_id text not null unique,
      sender_id text not null references users on delete cascade,
      receiver_id text references users on delete cascade,
      offered_at text not null
    ) strict;
    create index transfers_by_sender on transfers (sender_id);
    create index transfers_by_receiver on transfers (receiver_id);`,
  ],
  resolvers: {
    Query: {
      preview_id: (_root, { export_id }, context) => findPreviewId(context, export_id),
      scans_export_preview: (_root, { export_id }, { db }) => findOfferedScans(db, export_id).map(toApiScan),
    },
    Mutation: {
      declare_scans_export: (_root, { scan_ids }, context) => {
        const { id, preview_id } = offerScans(context, scan_ids)
        return { export_id: id, preview_id }
      },
      cancel_scans_export: (_root, { export_id }, context) => ({
        export_scan_count: cancelTransfer(context, export_id),
      }),
      accept_scans_import: (_root, { export_id }, context) => {
        acceptTransfer(context, export_id)
        return { success: true }
      },
    },
  },
  routes: [
    partListRoute,
    {
      ...partListRoute,
      method: 'POST',
      largeBody: {
        maxBytes: maxBodyBytes,
        accountOf: (request, { accounts }) => accounts.authenticate(request.headers.get('authorization')),
      },
    },
  ],
}
