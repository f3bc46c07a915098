import { world, type Idea, type Theme } from '../../bricks/world'
import type { Context } from '../../context'
import { badInput, notFound } from '../../graphql/errors'

const maxCopies = 100

interface OwnedSet {
  readonly idea: Idea
  readonly count: number
}

/** Returns the user's sets, the latest first. */
export function ownedSets({ db, userId }: Context): OwnedSet[] {
  const rows = db.all<{ set_num: string; count: number }>(
    'select set_num, count from owned_sets where user_id = ? order by added_at desc, set_num',
    userId,
  )
  return rows.flatMap(({ set_num, count }) => {
    const idea = findSet(set_num)
    return idea ? [{ idea, count }] : []
  })
}

export function countOwnedCopies({ db, userId }: Context, setNumber: string): number {
  const row = db.get<{ count: number }>(
    'select count from owned_sets where user_id = ? and set_num = ?',
    userId,
    setNumber,
  )
  return row?.count ?? 0
}

export function saveOwnedCopies({ db, userId, now }: Context, setNumber: string, count: number): void {
  if (!findSet(setNumber)) throw notFound('This set')
  if (count < 0 || count > maxCopies) throw badInput(`A user can own 0 to ${maxCopies} copies of a set`)
  if (count === 0) db.run('delete from owned_sets where user_id = ? and set_num = ?', userId, setNumber)
  else
    db.run(
      `insert into owned_sets (user_id, set_num, count, added_at) values (?, ?, ?, ?)
       on conflict (user_id, set_num) do update set count = excluded.count`,
      userId,
      setNumber,
      count,
      now().toISOString(),
    )
}

export function findTheme(name: string): Theme | undefined {
  return world().themes.find((theme) => theme.name === name)
}

export function setsOfTheme(theme: Theme): Idea[] {
  const sets = [...world().ideas.values()].filter(({ set }) => set?.theme === theme.name)
  return sets.sort((a, b) => b.set!.year - a.set!.year || a.title.localeCompare(b.title))
}

let setsByNumber: Map<string, Idea> | undefined

function findSet(number: string): Idea | undefined {
  setsByNumber ??= new Map(
    [...world().ideas.values()].flatMap((idea) => (idea.set ? [[idea.set.number, idea]] : [])),
  )
  return setsByNumber.get(number)
}
