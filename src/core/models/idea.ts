import type { BuildableBodyFragment, GetPocketIdeaQuery } from '../api/types.generated'
import { type CatalogPart, toCatalogPart } from './catalog-part'
import { imageUrlOf } from './image'
import { toUserProfile, type UserProfile } from './user-profile'

/** `item`: a build from the parts of one set; `moc`: a fan's own design. */
type IdeaKind = 'item' | 'moc' | 'legoSet' | 'unknown'

const kindsByServerName: Record<string, IdeaKind> = { pom_item: 'item', pom_moc: 'moc', pom_set: 'legoSet' }

/** What the server calls a kind; nothing for one that isn't known. */
export function toServerKind(kind: IdeaKind): string {
  return Object.keys(kindsByServerName).find((name) => kindsByServerName[name] === kind) ?? ''
}

/** Something that can be built, as lists show it. */
export interface IdeaItem {
  readonly id: string
  readonly kind: IdeaKind
  readonly name: string
  readonly imageUrl: string
  readonly partCount: number
  /** How many of its parts the user has; null while nobody knows. */
  readonly userPartCount: number | null
  readonly isFavorite: boolean
  readonly isFeatured: boolean
  readonly author: UserProfile | null
}

/** The same with all that its own page tells. */
export interface IdeaSummary extends IdeaItem {
  readonly imageUrls: readonly string[]
  readonly parts: readonly CatalogPart[]
  readonly tags: readonly string[]
  /** Its steps mark the parts that they need. */
  readonly hasPartMarkup: boolean
  /** The set that it is built from. */
  readonly parent: IdeaItem | null
  /** What else can be built from the set. */
  readonly children: readonly IdeaItem[]
  /** Only of sets. */
  readonly set: IdeaSet | null
  /** What builders should know, of an idea that a user has sent in; else null. */
  readonly notes: string | null
}

export interface IdeaSet {
  readonly number: string
  /** How many of them the user owns. */
  readonly userCount: number
}

/** Lists of sets tell less about each than others do. */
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
    // A set may list itself among the builds from it.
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
