import { badInput } from '../../graphql/errors'
import { currentPartNumber } from '../../bricks/world'
import { scansOfSource } from '../parts/stock'
import type { Topic } from '../topic'
import { saveDraft, commitDraft } from './draft'
import { addBrickInBox, deleteBrick, deleteScan, updateBricks, updateScan } from './edit'
import { bricksOf, readAllBricks } from './bricks'
import { scanIdBatches, findOwnScan, scansOf, toApiScan } from './scan'
import { migrations } from './tables'

export const scans: Topic = {
  name: 'scans',
  migrations,
  photosSql: 'select photo from scans',
  resolvers: {
    Query: {
      user_scans_summary: (_root, _args, context) => scansOf(context, 'pocket').map(toApiScan),
      scan_bboxes: (_root, { scan_id }, context) => {
        const id = scan_id || scansOf(context, 'current')[0]?.id
        return id ? bricksOf(context.db, findOwnScan(context, id).id) : []
      },
      class_bboxes: (_root, { part_num }, context) => {
        const scans = [...scansOfSource(context, 'POM'), ...scansOfSource(context, 'CURRENT')]
        return readAllBricks(context, scans, 'part_num = ?', currentPartNumber(part_num))
      },
      taken_parts: async (_root, { part_ids }, context) => {
        const wanted = new Set(part_ids)
        const removed: string[] = []
        const scans = (['pocket', 'current', 'draft'] as const).flatMap((kind) => scansOf(context, kind))
        for await (const ids of scanIdBatches(context, scans)) {
          const sql =
            'select id from scan_parts where scan_id in (select value from json_each(?)) and is_available = 0'
          for (const { id } of context.db.all<{ id: string }>(sql, ids)) if (wanted.has(id)) removed.push(id)
        }
        return removed
      },
    },
    Mutation: {
      save_scan_draft: async (_root, { image, is_demo }, context) => {
        const scan = await saveDraft(context, image, is_demo)
        return { scan: toApiScan(scan), parts: bricksOf(context.db, scan.id) }
      },
      use_scan_draft: async (_root, { scan_type, scan_number, scan_name, scan_id }, context) => {
        if (scan_type !== 'CURRENT' && scan_type !== 'POM')
          throw badInput('A draft can only become a quick-play scan or a pocket')
        const kind = scan_type === 'POM' ? 'pocket' : 'current'
        const { id, pocket } = await commitDraft(context, {
          id: scan_id,
          kind,
          number: scan_number,
          name: scan_name,
        })
        return { scan_id: id, other_pile_pocket: pocket }
      },
      update_pom_scan: (_root, { scan_id, scan_name, scan_number, verified_part_count }, context) => {
        updateScan(context, scan_id, {
          name: scan_name,
          number: scan_number,
          verifiedParts: verified_part_count,
        })
        return { success: true }
      },
      delete_pom_scan: async (_root, { scan_id }, context) => {
        await deleteScan(context, scan_id)
        return { success: true }
      },
      update_pom_part: (_root, { scan_id, parts }, context) => ({
        parts: updateBricks(context, scan_id, parts),
      }),
      add_scan_part: async (_root, { scan_id, bbox, bbox_id }, context) => ({
        part: await addBrickInBox(context, scan_id, bbox, bbox_id ?? undefined),
      }),
      delete_pom_part: (_root, { part_id, scan_id }, context) => {
        deleteBrick(context, scan_id, part_id)
        return { success: true }
      },
    },
  },
}
