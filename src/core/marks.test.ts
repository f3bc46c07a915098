import { expect, it } from 'vitest'
import { hearMarks, Marks } from './marks'
import { offline } from './testing'

it('shows the last tap at once, and takes back what could not be saved', async () => {
  let isLiked = false
  let isAway = false
  const likes = new Marks('is_liked', async () => {
    await new Promise((done) => setTimeout(done, 5))
    if (isAway) return offline()
    return (isLiked = !isLiked)
  })
  const taps = [likes.tapped('a', false), likes.tapped('a', true), likes.tapped('a', false)]
  expect(likes.state.marks.a).toBe(true)
  expect(await Promise.all(taps)).toEqual(['saved', 'saved', 'saved'])
  expect([likes.state.marks.a, isLiked]).toEqual([true, true])
  isAway = true
  const failed = likes.tapped('a', true)
  expect(likes.state.marks.a).toBe(false)
  expect(await failed).toBe('error')
  expect(likes.state.marks.a).toBe(true)
})

it('comes to what the user wants, also when the answer to an earlier tap was lost', async () => {
  let isLiked = false
  let isLost = true
  const likes = new Marks('is_liked', async () => {
    isLiked = !isLiked
    return isLost ? offline() : isLiked
  })
  expect(await likes.tapped('a', false)).toBe('error')
  isLost = false
  expect(await likes.tapped('a', false)).toBe('saved')
  expect([likes.state.marks.a, isLiked]).toEqual([true, true])
})

it('takes over what changed on another device, but not from before a tap', async () => {
  const likes = new Marks('is_liked', async (id) => id !== 'unliked')
  const beforeAll = hearMarks([likes])
  await Promise.all(['liked', 'unliked', 'tapped'].map((id) => likes.tapped(id, id === 'unliked')))
  const posts = ['liked', 'unliked', 'tapped', 'untapped'].map((id) => ({
    node: { id, is_liked: id === 'unliked', author: { id: 'liked', is_following: true } },
  }))
  const liked = { liked: true, unliked: false, tapped: true }
  beforeAll({ feed: posts })
  expect(likes.state.marks).toEqual(liked)

  const hear = hearMarks([likes])
  // Unliked and liked again after the request was sent, so the response is outdated for this post.
  await likes.tapped('tapped', true)
  await likes.tapped('tapped', false)
  const onItsWay = likes.tapped('unliked', false)
  hear({ feed: posts })
  expect(likes.state.marks).toEqual({ ...liked, liked: false, unliked: true })
  await onItsWay
})
