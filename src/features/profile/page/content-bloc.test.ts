import { expect, it, vi } from 'vitest'
import { failOffline, testServices } from '../../../core/testing'
import { Follows } from '../../community/follows'
import { ProfileContentBloc } from './content-bloc'
import { GetProfileCounts, PublicUserMocs } from './operations.generated'

it('skips no idea on the next page after one from this page was deleted', async () => {
  const server = testServices()
  let ideas = ['a', 'b', 'c', 'd']
  server.mockOperation(GetProfileCounts, () => ({ public_user: { rbr_mocs: { totalCount: ideas.length } } }))
  server.mockOperation(PublicUserMocs, ({ after }) => {
    const end = Number(after) + 2
    const edges = ideas.slice(end - 2, end).map((id) => ({ id }))
    const pageInfo = { hasNextPage: end < ideas.length, endCursor: String(end) }
    return { public_user: { rbr_mocs: { totalCount: ideas.length, pageInfo, edges } } }
  })
  for (const name of ['GetUserFollowers', 'GetUserFollowings'])
    server.mockOperation({ name, text: '' }, failOffline)
  const auth = { state: { userId: 'me' } }
  const services = { ...server, auth, follows: new Follows(server) } as never
  const content = new ProfileContentBloc(services, 'mira', false)
  await content.ideas.loadMore()

  ideas = ['b', 'c', 'd']
  server.events.send('IdeaHidden', { id: 'a' })
  await vi.waitFor(() => expect(content.ideas.state.status).toBe('success'))
  await content.ideas.loadMore()
  expect(content.ideas.state.items.map(({ id }) => id)).toEqual(ideas)
})
