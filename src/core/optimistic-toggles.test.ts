import { expect, it } from 'vitest'
import { syncTogglesFromResponse, OptimisticToggles } from './optimistic-toggles'
import { failOffline } from './testing'

it('shows the last tap immediately, and reverts it if it cannot be saved', async () => {
  let isLiked = false
  let isOffline = false
  const likes = new OptimisticToggles('is_liked', async () => {
    await new Promise((done) => setTimeout(done, 5))
    if (isOffline) return failOffline()
    return (isLiked = !isLiked)
  })
  const taps = [likes.toggleValue('a', false), likes.toggleValue('a', true), likes.toggleValue('a', false)]
  expect(likes.state.values.a).toBe(true)
  expect(await Promise.all(taps)).toEqual(['saved', 'saved', 'saved'])
  expect([likes.state.values.a, isLiked]).toEqual([true, true])
  isOffline = true
  const failed = likes.toggleValue('a', true)
  expect(likes.state.values.a).toBe(false)
  expect(await failed).toBe('error')
  expect(likes.state.values.a).toBe(true)
})

it('saves what the user wants, even if the response to an earlier tap was lost', async () => {
  let isLiked = false
  let isResponseLost = true
  const likes = new OptimisticToggles('is_liked', async () => {
    isLiked = !isLiked
    return isResponseLost ? failOffline() : isLiked
  })
  expect(await likes.toggleValue('a', false)).toBe('error')
  isResponseLost = false
  expect(await likes.toggleValue('a', false)).toBe('saved')
  expect([likes.state.values.a, isLiked]).toEqual([true, true])
})

it('applies changes from another device, unless the user has tapped since the request', async () => {
  const likes = new OptimisticToggles('is_liked', async (id) => id !== 'unliked')
  const onEarlyResponse = syncTogglesFromResponse([likes])
  await Promise.all(['liked', 'unliked', 'tapped'].map((id) => likes.toggleValue(id, id === 'unliked')))
  const posts = ['liked', 'unliked', 'tapped', 'untapped'].map((id) => ({
    node: { id, is_liked: id === 'unliked', author: { id: 'liked', is_following: true } },
  }))
  const liked = { liked: true, unliked: false, tapped: true }
  onEarlyResponse({ feed: posts })
  expect(likes.state.values).toEqual(liked)

  const onResponse = syncTogglesFromResponse([likes])
  // The user taps this post twice after the request was sent, so its value in the response is outdated.
  await likes.toggleValue('tapped', true)
  await likes.toggleValue('tapped', false)
  const pending = likes.toggleValue('unliked', false)
  onResponse({ feed: posts })
  expect(likes.state.values).toEqual({ ...liked, liked: false, unliked: true })
  await pending
})
