import type { BuildableBodyFragment, GetPocketIdeaQuery } from '../api/types.generated'
import { type CatalogPart, toCatalogPart } from './catalog-part'
import { imageUrlOf } from './image'
import { toUserProfile, type UserProfile } from './user-profile'

/** `item`: a model without an author, often one of the models of a set; `moc`: an author's own design. */
type IdeaKind = 'item' | 'moc' | 'legoSet' | 'unknown'

const kindsByServerName: Record<string, IdeaKind> = { pom_item: 'item', pom_moc: 'moc', pom_set: 'legoSet' }

/** Returns the server's name of a kind; empty for "unknown". */
export function toServerKind(kind: IdeaKind): string {
  return Object.keys(kindsByServerName).find((name) => kindsByServerName[name] === kind) ?? ''
}

/** An idea, with the fields that lists show. */
export interface IdeaItem {
  readonly id: string
  readonly kind: IdeaKind
  readonly name: string
  readonly imageUrl: string
  readonly partCount: number
  /** How many of its parts the user has; null if that is unknown. */
  readonly userPartCount: number | null
  readonly isFavorite: boolean
  readonly isFeatured: boolean
  readonly author: UserProfile | null
}

/** An idea, with all fields that its own page shows. */
export interface IdeaSummary extends IdeaItem {
  readonly imageUrls: readonly string[]
  readonly parts: readonly CatalogPart[]
  readonly tags: readonly string[]
  /** Whether the instruction pages list the parts that they need. */
  readonly hasPartMarkup: boolean
  /** The set to which the idea belongs, if any. */
  readonly parent: IdeaItem | null
  /** If the idea is a set: the models that can be built from it. */
  readonly children: readonly IdeaItem[]
  /** Null unless the idea is a set. */
  readonly set: IdeaSet | null
  /** The author's notes for builders; null for ideas that come with the server. */
  readonly notes: string | null
}

export interface IdeaSet {
  readonly number: string
  /** How many copies of the set the user owns. */
  readonly userCount: number
}

/** `type` and `in_favorite` are missing in lists of sets. */
type Buildable = Pick<BuildableBodyFragment, 'id' | 'name' | 'part_count' | 'media'> &
  Partial<Pick<BuildableBodyFragment, 'type' | 'in_favorite'>>

export function toIdeaItem(buildable: Buildable, overrides: Partial<IdeaItem> = {}): IdeaItem {
  return {
    id: buildable.id ?? '',
    kind: kindsByServerName[buildable.type ?? ''] ?? 'unknown',
    name: buildable.name ?? '',
    imageUrl: imageUrlOf(buildable.media),
    partCount: buildable.part_count ?? 0,
    userPartCount: 0,
    isFavorite: buildable.in_favorite ?? false,
    isFeatured: false,
    author: null,
    ...overrides,
  }
}

export function toIdeaSummary(
  buildable: NonNullable<GetPocketIdeaQuery['pom_buildable']>,
  userPartCount: number | null = 0,
): IdeaSummary {
  const isSet = buildable.__typename === 'POMSet'
  const design = buildable.__typename === 'POMMoc' ? buildable : null
  const author = design?.user ? toUserProfile(design.user) : null
  const parent = buildable.__typename === 'POMItem' ? buildable.parent_buildable : null
  const children = isSet ? (buildable.child_buildables ?? []) : []
  const images = [buildable.media, ...(buildable.additional_images ?? [])].map(imageUrlOf)
  return {
    ...toIdeaItem(buildable, { userPartCount, author }),
    imageUrls: images.filter((url) => url),
    parts: (buildable.parts ?? []).flatMap((part) => (part ? toCatalogPart(part) : [])),
    tags: (buildable.tags ?? []).flatMap((tag) => tag?.content ?? []),
    hasPartMarkup: buildable.has_part_markup ?? false,
    parent: parent && toIdeaItem(parent, { kind: 'legoSet' }),
    // Leaves out the set itself, which the server may list among its models.
    children: children.flatMap((child) => (child && child.id !== buildable.id ? toIdeaItem(child) : [])),
    set: isSet
      ? {
          number: buildable.set_num ?? '',
          userCount: buildable.user_inventory_count ?? 0,
        }
      : null,
    notes: design?.notes ?? null,
  }
}
