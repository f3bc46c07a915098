import * as v from 'valibot'
import type { Api } from '../../core/api/api'
import { getJsonConfig } from '../../core/api/json-config'
import { type CatalogPart, toCatalogPart } from '../../core/models/catalog-part'
import { cardWidthPx } from '../../core/models/image'
import { type Brick, toBricks } from '../../core/models/brick'
import { GetPomPartCatalog, PomPartsSummary, PomSearchParts } from './operations.generated'

/** Parts of one kind, such as all slopes in the group "Bricks". */
export interface PartCategory {
  readonly name: string
  readonly group: string
  readonly parts: readonly CatalogPart[]
}

/** Returns the parts that match the query, or the whole catalogue if it is empty. */
export async function fetchPartCatalog(api: Api, searchQuery = ''): Promise<readonly PartCategory[]> {
  const { pom_part_catalog: catalogue } = await api.request(GetPomPartCatalog, { searchQuery })
  return toCategories(catalogue?.categorized_results)
}

export interface OwnParts {
  readonly categories: readonly PartCategory[]
  /** Bricks that haven't been recognised. */
  readonly unknown: readonly Brick[]
}

/** Loads the parts of which the user has bricks in pockets. */
export async function fetchOwnParts(api: Api): Promise<OwnParts> {
  const { user_parts_summary: summary } = await api.request(PomPartsSummary, { width: cardWidthPx })
  return {
    categories: toCategories(summary?.categorized_results),
    unknown: toBricks(summary?.unknown_parts),
  }
}

/** High enough for all results to fit on a single page. */
const maxResults = 3000

/** Searches the whole catalogue. Each result includes how many of these bricks the user has. */
export async function searchCatalogParts(api: Api, searchQuery: string): Promise<readonly CatalogPart[]> {
  const { part_search: results } = await api.request(PomSearchParts, {
    searchQuery,
    first: maxResults,
    width: cardWidthPx,
  })
  return (results?.edges ?? []).flatMap((part) => (part ? [toCatalogPart(part)] : []))
}

const partNumbersSchema = v.nullish(v.array(v.string()), [])
const partPreviewsSchema = v.record(
  v.string(),
  v.object({ parts: partNumbersSchema, categories: v.record(v.string(), partNumbersSchema) }),
)

/** Numbers of the parts that illustrate each group and category. */
export type PartPreviews = v.InferOutput<typeof partPreviewsSchema>

export async function fetchPartPreviews(api: Api): Promise<PartPreviews> {
  return (await getJsonConfig(api, 'pom_parts_categories_preview', partPreviewsSchema)) ?? {}
}

type CategoryResponse = {
  readonly name?: string | null
  readonly group?: string | null
  readonly parts?: readonly (Parameters<typeof toCatalogPart>[0] | null)[] | null
}

function toCategories(
  categories: readonly (CategoryResponse | null)[] | null | undefined,
): readonly PartCategory[] {
  return (categories ?? []).flatMap((category) => {
    const parts = (category?.parts ?? []).flatMap((part) => (part ? [toCatalogPart(part)] : []))
    return parts.length > 0 ? [{ name: category?.name ?? '', group: category?.group ?? '', parts }] : []
  })
}
