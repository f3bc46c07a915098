import { world } from '../../bricks/world'
import { paginateArray } from '../../graphql/paging'
import { ownedSets } from '../ideas/sets'
import { scansOf, toApiScan } from '../scans/scan'
import type { Topic } from '../topic'
import { searchParts } from './search'
import { readPartsVersions, partsChangesMigration } from './changes'
import { groupByCategory, categoryId, groupsOf } from './groups'
import { partsOfPockets, partsOfSets, sum } from './summary'
import { scansOfSource, stockOf } from './stock'

export const parts: Topic = {
  name: 'parts',
  migrations: [partsChangesMigration],
  resolvers: {
    Query: {
      user_parts_data: () => ({}),
      user_parts_summary: async (_root, _args, context) => {
        const { known, unknown } = await partsOfPockets(context)
        return {
          unknown_parts: unknown,
          categorized_results: groupByCategory(known),
          part_groups: groupsOf(known),
        }
      },
      user_set_parts: (_root, args, context) => {
        const all = partsOfSets(context)
        const total = sum(all.map(({ quantity = 0 }) => quantity))
        return {
          ...paginateArray(args, 'parts of sets', all),
          total_quantity: total,
          total_user_quantity: total,
        }
      },
      part_search: async (_root, { search_query, ...page }, context) =>
        paginateArray(
          page,
          `parts ${search_query}`,
          searchParts(search_query, await stockOf(context, 'POM')),
        ),
      pom_part_catalog: async (_root, { search_query }, context) => {
        const found = searchParts(search_query, await stockOf(context, 'POM'))
        return { categorized_results: groupByCategory(found), part_groups: groupsOf(found) }
      },
    },
    UserPartsData: {
      current_scan: (_data, _args, context) => {
        const [scan] = scansOf(context, 'current')
        if (!scan) return null
        return {
          ...toApiScan(scan),
          brick_count: scan.total_parts,
          last_change: readPartsVersions(context).CURRENT,
          is_demo: scan.is_demo === 1,
        }
      },
      multiscan: (_data, _args, context) => {
        // Pockets that are offered to another user are still listed, but their bricks don't count.
        const pockets = scansOf(context, 'pocket')
        const availablePockets = scansOfSource(context, 'POM')
        return {
          total_brick_count: sum(availablePockets.map((scan) => scan.total_parts)),
          total_scan_count: pockets.length,
          verified_part_count: sum(
            availablePockets.map((scan) => Math.min(scan.verified_parts, scan.total_parts)),
          ),
          last_change: readPartsVersions(context).POM,
          items: pockets.map(({ total_parts, number, photo }) => ({
            brick_count: total_parts,
            scan_number: number,
            media: photo,
          })),
        }
      },
      user_sets: (_data, _args, context) => {
        const sets = ownedSets(context)
        return {
          total_brick_count: sum(sets.map(({ idea, count }) => idea.partCount * count)),
          total_set_count: sum(sets.map(({ count }) => count)),
          last_change: readPartsVersions(context).COLLECTION,
          items: sets.map(({ idea, count }) => ({
            brick_count: idea.partCount * count,
            media: idea.picture,
          })),
        }
      },
    },
    POMPart: {
      part_num: ({ part }) => part.number,
      name: ({ part }) => part.name,
      category: ({ part }) => ({ id: categoryId(part.category), name: part.category, group: part.group }),
      quantity: ({ quantity }) => quantity ?? 0,
      user_quantity: ({ userQuantity }) => userQuantity ?? 0,
      pin_size: ({ part }) => part.size,
      color_name: ({ colourFamily }) => colourFamily ?? null,
      media: ({ part, picture }) => picture ?? part.picture,
      other_colors: ({ otherColours = [] }) => [...otherColours],
    },
    ColoredPart: {
      color_name: ({ colourFamily }) => colourFamily ?? null,
      media: ({ picture }) => picture ?? null,
    },
    PartGroup: {
      image: ({ picture }, _args, { pictures, origin }) => pictures.getSizedPicture(origin, picture),
    },
    POMScanPart: {
      part: ({ part_num }) => {
        const part = world().parts.get(part_num ?? '')
        return part ? { part } : null
      },
    },
  },
}
