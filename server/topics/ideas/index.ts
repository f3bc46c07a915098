import { ideaName } from '../../bricks/names'
import { personId, themeLogo, world } from '../../bricks/world'
import type { Context } from '../../context'
import { notFound } from '../../graphql/errors'
import { paginateArray } from '../../graphql/paging'
import { stockOf } from '../parts/stock'
import { findVisibleUser } from '../people/blocks'
import type { Topic } from '../topic'
import type { Buildable } from './buildable'
import { isFavourite, toggleFavourite } from './favourites'
import { readFeed, readGroups } from './feed'
import { findIdea, findIdeaOrPuzzle } from './find'
import { currentPage, readPages, saveCurrentPage } from './instructions'
import { matchIdea, matchingBricks, partsOf } from './match'
import { searchIdeas } from './search'
import { findTheme, countOwnedCopies, ownedSets, saveOwnedCopies, setsOfTheme } from './sets'

const typeNames = { pom_set: 'POMSet', pom_moc: 'POMMoc', pom_item: 'POMItem' } as const

/** Resolvers for the fields that all types of ideas share. */
const common = {
  id: ({ idea }: Buildable) => idea.id || null,
  name: ({ idea }: Buildable, _args: object, { language }: Context) => ideaName(idea, language),
  type: ({ idea }: Buildable) => idea.type,
  part_count: ({ idea }: Buildable) => idea.partCount,
  in_favorite: ({ idea }: Buildable, _args: object, context: Context) => isFavourite(context, idea.id),
  has_part_markup: ({ idea }: Buildable) => idea.pages.some((page) => page.parts.length > 0),
  media: ({ idea }: Buildable) => idea.picture,
  additional_images: ({ idea }: Buildable) => [...idea.morePictures],
  parts: ({ idea }: Buildable) => partsOf(idea),
  tags: ({ idea }: Buildable) =>
    [...new Set([idea.genre, idea.kind])].filter(Boolean).map((content) => ({
      id: content.toLowerCase(),
      content,
      group: content === idea.genre ? 'genre' : 'kind',
    })),
  user_parts: (buildable: Buildable) => buildable.match ?? null,
  instruction: ({ idea }: Buildable) => idea,
}

export const ideas: Topic = {
  name: 'ideas',
  migrations: [
    `create table favourites (
      user_id text not null references users on delete cascade,
      idea_id text not null,
      added_at text not null,
      primary key (user_id, idea_id)
    ) strict, without rowid;`,
    `create table building_progress (
      user_id text not null references users on delete cascade,
      idea_id text not null,
      page integer not null,
      saved_at text not null,
      primary key (user_id, idea_id)
    ) strict, without rowid;
    create table owned_sets (
      user_id text not null references users on delete cascade,
      set_num text not null,
      count integer not null,
      added_at text not null,
      primary key (user_id, set_num)
    ) strict, without rowid;`,
  ],
  resolvers: {
    Query: {
      rbr_stavlin_snb: (_root, args, context) =>
        readFeed(
          context,
          {
            source: args.data_source,
            threshold: args.match_threshold,
            size: args.buildable_size,
            group: args.topic_id,
          },
          args,
        ),
      rbr_stavlin_feed_filters: (_root, { data_source, match_threshold, buildable_size }, context) =>
        readGroups(context, { source: data_source, threshold: match_threshold, size: buildable_size }),
      pom_buildable: (_root, { buildable_id }, context) => ({ idea: findIdea(context, buildable_id) }),
      pom_buildable_instruction: (_root, { buildable_id }, context) => findIdea(context, buildable_id),
      user_buildable_parts: async (_root, { buildable_id, data_source }, context) =>
        matchIdea(findIdeaOrPuzzle(context, buildable_id), await stockOf(context, data_source), data_source),
      pom_set_search_cursor: (_root, { query_text, sets_only, ...page }, { language }) => {
        const list = `search ${language} ${sets_only} ${query_text}`
        const found = paginateArray(page, list, searchIdeas(query_text, sets_only, language))
        return { ...found, edges: found.edges.map((idea) => ({ idea })) }
      },
      themes: () => [...world().themes],
      rbr_theme: (_root, { name }) => {
        const theme = findTheme(name)
        if (!theme) throw notFound('This theme')
        return theme
      },
    },
    Mutation: {
      toggle_pom_favorite: (_root, { buildable_id }, context) => ({
        in_favorite: toggleFavourite(context, buildable_id),
      }),
      update_pom_instruction_progress: (_root, { buildable_id, page_number }, context) => {
        saveCurrentPage(context, buildable_id, page_number)
        return { success: true }
      },
      catch_up_instruction_progress: (_root, { buildable_id, page_number, left_at, sent_at }, context) => {
        saveCurrentPage(context, buildable_id, page_number, { leftAt: left_at, sentAt: sent_at })
        return { success: true }
      },
      update_pom_user_set_count: (_root, { set_num, set_count }, context) => {
        saveOwnedCopies(context, set_num, set_count)
        return { success: true }
      },
    },
    POMBuildable: { __resolveType: ({ idea }) => typeNames[idea.type] },
    POMSet: {
      ...common,
      set_num: ({ idea }) => idea.set?.number ?? null,
      year: ({ idea }) => idea.set?.year ?? null,
      user_inventory_count: ({ idea }, _args, context) => countOwnedCopies(context, idea.set?.number ?? ''),
      theme: ({ idea }) => findTheme(idea.set?.theme ?? '') ?? null,
      child_buildables: ({ idea }, _args, context) =>
        idea.children.map((child) => ({ idea: findIdea(context, child) })),
    },
    POMMoc: {
      ...common,
      user: ({ idea }, _args, context) => {
        // Built-in authors are found by id, because a user may have taken their username.
        const id = idea.author && world().ideas.has(idea.id) ? personId(idea.author) : null
        return findVisibleUser(context, id, idea.author)
      },
      notes: ({ idea }) => idea.notes ?? null,
    },
    POMItem: {
      ...common,
      parent_buildable: ({ idea }, _args, context) =>
        idea.parent ? { idea: findIdea(context, idea.parent) } : null,
    },
    UserBuildableParts: {
      user_part_count: ({ count }) => count,
      parts: (found, _args, context) => matchingBricks(context, found),
    },
    Instruction: {
      current_page: (idea, _args, context) => currentPage(context, idea),
      pages: (idea, args) => readPages(idea, args),
    },
    Theme: {
      set_count: (theme) => setsOfTheme(theme).length,
      media: (theme) => theme,
    },
    ThemeMedia: {
      logo: (theme, { width }, { pictures, origin, language }) =>
        pictures.getSizedPicture(origin, themeLogo(theme, language), width),
      main_image: ({ picture }, { width }, { pictures, origin }) =>
        pictures.getSizedPicture(origin, picture, width),
    },
    ThemeSets: {
      theme: (theme) => theme,
      sets: (theme, args) => {
        const page = paginateArray(args, `sets of ${theme.id}`, setsOfTheme(theme))
        return { ...page, edges: page.edges.map((idea) => ({ idea })) }
      },
    },
    User: {
      rbr_sets: (id, args, context) => {
        if (id !== context.userId) return null
        const page = paginateArray(args, 'owned sets', ownedSets(context))
        return { ...page, edges: page.edges.map(({ idea }) => ({ idea })) }
      },
    },
  },
}
