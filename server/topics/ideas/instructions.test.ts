import { afterAll, beforeAll, expect, test } from 'vitest'
import { GetPocketInstructionPage } from '../../../src/features/ideas/idea-page/operations.generated'
import {
  CatchUpInstructionProgress,
  UpdatePomInstructionProgress,
} from '../../../src/features/instructions/operations.generated'
import { world } from '../../bricks/world'
import { startTestServer, type TestServer } from '../../testing/test-server'

const idea = [...world().ideas.values()].find(({ pages }) => pages.length > 9)!
const ideaInTwoColours = [...world().ideas.values()].find(({ pages }) =>
  pages.some(({ parts }) =>
    parts.some(({ part, colour }) => parts.some((other) => other.part === part && other.colour !== colour)),
  ),
)!

let server: TestServer
let clockOffsetMs = 0
beforeAll(async () => {
  server = await startTestServer({ now: () => new Date(Date.now() + clockOffsetMs) })
})
afterAll(() => server.close())

test('an instruction page lists all colours in which it needs a part', async () => {
  const user = await server.signIn()
  const response = await user.request(GetPocketInstructionPage, {
    itemId: ideaInTwoColours.id,
    first: 99,
    width: 327,
  })
  const parts = response.pom_buildable_instruction!.pages!.edges.flatMap((edge) => edge!.node!.parts!)
  const { media, other_colors } = parts.find((each) => each!.other_colors?.length)!
  const { url } = other_colors![0]!.media!.main_image!
  expect(url).not.toBe(media!.main_image!.url)
  expect((await fetch(url!)).status).toBe(200)
})

test('of pages that were left while the server was unreachable, the newest is saved, whichever arrives last', async () => {
  const user = await server.signIn()
  const minutesFromNow = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString()
  const catchUp = (pageNumber: number, leftAt: string) =>
    user.request(CatchUpInstructionProgress, { id: idea.id, pageNumber, leftAt })
  const readCurrentPage = async () => {
    const response = await user.request(GetPocketInstructionPage, { itemId: idea.id, first: 1, width: 327 })
    return response.pom_buildable_instruction?.current_page
  }

  await catchUp(3, minutesFromNow(-20))
  await catchUp(7, minutesFromNow(-40))
  expect(await readCurrentPage()).toBe(3)
  await catchUp(5, minutesFromNow(-10))
  expect(await readCurrentPage()).toBe(5)

  // A page from a phone whose clock is ahead must not block newer pages.
  await catchUp(8, minutesFromNow(600))
  await user.request(UpdatePomInstructionProgress, { id: idea.id, pageNumber: 2 })
  expect(await readCurrentPage()).toBe(2)
  clockOffsetMs = 1_800_000
  await catchUp(4, minutesFromNow(30))
  clockOffsetMs = 0
  await catchUp(6, minutesFromNow(0))
  expect(await readCurrentPage()).toBe(6)

  // The clock of this phone is an hour behind.
  const hourAgo = minutesFromNow(-60)
  const times = { leftAt: hourAgo, sentAt: hourAgo }
  await user.request(CatchUpInstructionProgress, { id: idea.id, pageNumber: 7, ...times })
  expect(await readCurrentPage()).toBe(7)
  await expect(catchUp(1, 'yesterday')).rejects.toThrow('BAD_USER_INPUT')
})
