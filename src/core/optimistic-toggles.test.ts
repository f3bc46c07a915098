import { expect, it } from 'vitest'
import { syncTogglesFromResponse, OptimisticToggles } from './optimistic-toggles'
import { failOffline } from './testing'

it('shows the last tap at once, and takes back what could not be saved', async () => {
  let isLiked = false
  let isAway = false
  const likes = new OptimisticToggles('is_liked', async () => {
    await new Promise((done) => setTimeout(done, 5))
    if (isAway) return failOffline()
    return (isLiked = !isLiked)
  })
  const taps = [likes.toggleValue('a', false), likes.toggleValue('a', true), likes.toggleValue('a', false)]
  expect(likes.state.values.a).toBe(true)
  expect(await Promise.all(taps)).toEqual(['saved', 'saved', 'saved'])
  expect([likes.state.values.a, isLiked]).toEqual([true, true])
  isAway = true
  const failed = likes.toggleValue('a', true)
  expect(likes.state.values.a).toBe(false)
  expect(await failed).toBe('error')
  expect(likes.state.values.a).toBe(true)
})

it('comes to what the user wants, also when the answer to an earlier tap was lost', async () => {
  let isLiked = false
  let isLost = true
  const likes = new OptimisticToggles('is_liked', async () => {
    isLiked = !isLiked
    return isLost ? failOffline() : isLiked
  })
  expect(await likes.toggleValue('a', false)).toBe('error')
  isLost = false
  expect(await likes.toggleValue('a', false)).toBe('saved')
  expect([likes.state.values.a, isLiked]).toEqual([true, true])
})

it('takes over what changed on another device, but not from before a tap', async () => {
  const likes = new OptimisticToggles('is_liked', async (id) => id !== 'unliked')
  const beforeAll = syncTogglesFromResponse([likes])
  await Promise.all(['liked', 'unliked', 'tapped'].map((id) => likes.toggleValue(id, id === 'unliked')))
  const posts = ['liked', 'unliked', 'tapped', 'untapped'].map((id) => ({
    node: { id, is_liked: id === 'unliked', author: { id: 'liked', is_following: true } },
  }))
  const liked = { liked: true, unliked: false, tapped: true }
  beforeAll({ feed: posts })
  expect(likes.state.values).toEqual(liked)

  const hear = syncTogglesFromResponse([likes])
  // Unliked and liked again after the request was sent, so the response is outdated for this post.
  await likes.toggleValue('tapped', true)
  await likes.toggleValue('tapped', false)
  const onItsWay = likes.toggleValue('unliked', false)
  hear({ feed: posts })
  expect(likes.state.values).toEqual({ ...liked, liked: false, unliked: true })
  await onItsWay
})
