import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ApiError } from '../../core/api/api'
import { GetOrCreateUserProfile } from '../../core/session/operations.generated'
import { failOffline, testServices } from '../../core/testing'
import { showToast } from '../../design-system'
import { EditProfileBloc } from './edit/edit-profile-bloc'
import { UpdateUserProfile } from './operations.generated'
import { UserProfileBloc } from './profile-bloc'

vi.mock('../../design-system')

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('navigator', { language: 'de-AT' })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const frida = { id: '7', username: 'builder7', country_code: 'AT', is_current_user: true, is_anonymous: true }

async function open() {
  const server = testServices()
  server.mockOperation(GetOrCreateUserProfile, () => ({ get_or_create_user: { user: frida } }))
  server.mockOperation(UpdateUserProfile, ({ username, countryCode, profilePicture }) => {
    if (username === 'bob') throw new ApiError('The name bob already exists', 'refused', 'BAD_USER_INPUT')
    const user = {
      ...frida,
      username: username ?? frida.username,
      country_code: countryCode ?? frida.country_code,
      profile_picture: profilePicture ? { url: '/frida.webp' } : null,
    }
    return { update_user_profile: { user } }
  })
  const profile = new UserProfileBloc(server)
  await profile.load()
  return { server, profile }
}

it('keeps the known user while loading the profile fails', async () => {
  const { server, profile } = await open()
  server.mockOperation(GetOrCreateUserProfile, failOffline)
  await profile.load()
  expect(profile.state).toMatchObject({ status: 'error', user: { id: '7' } })
  server.mockOperation(GetOrCreateUserProfile, () => ({ get_or_create_user: null }))
  await profile.load()
  expect(profile.state).toMatchObject({ status: 'error', user: { id: '7' } })

  server.mockOperation(GetOrCreateUserProfile, () => ({
    get_or_create_user: { user: { ...frida, id: '8' } },
  }))
  server.events.send('UserChanged', {})
  expect(profile.state.user).toBeNull()
  await vi.advanceTimersByTimeAsync(0)
  expect(profile.state).toMatchObject({ status: 'success', user: { id: '8' } })
})

it('takes over changes from another phone, unless the user has changed the profile here meanwhile', async () => {
  const { server, profile } = await open()
  const announced: string[] = []
  server.events.on('ProfileChanged', ({ user }) => announced.push(user.username))
  server.mockOperation(GetOrCreateUserProfile, failOffline)
  await profile.checkOtherDevices()
  expect(profile.state).toMatchObject({ status: 'success', user: { username: 'builder7' } })
  const response = (username: string) => ({ get_or_create_user: { user: { ...frida, username } } })
  server.mockOperation(GetOrCreateUserProfile, () => response('owl'))
  await profile.checkOtherDevices()
  await profile.checkOtherDevices()
  expect([profile.state.user?.username, announced]).toEqual(['owl', ['owl']])

  let respond = (_outdated: ReturnType<typeof response>) => {}
  server.mockOperation(GetOrCreateUserProfile, () => new Promise((resolve) => (respond = resolve)))
  const pendingCheck = profile.checkOtherDevices()
  void profile.usernameTyped('elk')
  await vi.advanceTimersByTimeAsync(1000)
  respond(response('owl'))
  await pendingCheck
  expect(profile.state.user?.username).toBe('elk')
})

it('saves the username once the user stops typing, or says what is wrong with it', async () => {
  const { server, profile } = await open()
  for (const name of ['b', 'bo', 'bob']) void profile.usernameTyped(name)
  expect(profile.state.usernameStatus).toBe('checking')
  await vi.advanceTimersByTimeAsync(1000)
  expect(server.requestsOf(UpdateUserProfile)).toEqual([
    { username: 'bob', recreateAvatar: false, validateOnly: false },
  ])
  expect(profile.state).toMatchObject({ usernameStatus: 'taken', user: { username: 'builder7' } })

  void profile.usernameTyped('frida')
  const isValid = profile.confirmUsername()
  await vi.advanceTimersByTimeAsync(1000)
  await expect(isValid).resolves.toBe(true)
  expect(profile.state).toMatchObject({ usernameStatus: 'saved', user: { username: 'frida' } })

  void profile.usernameTyped('')
  await vi.advanceTimersByTimeAsync(1000)
  expect(profile.state).toMatchObject({ usernameStatus: 'empty', user: { username: 'frida' } })
  expect(server.requestsOf(UpdateUserProfile)).toHaveLength(2)

  // The field shows the saved username when it is opened again, so the error is gone.
  profile.resetUsernameStatus()
  expect(profile.state.usernameStatus).toBe('initial')
})

it('saves the username when the user leaves right after typing it, or says what is wrong with it', async () => {
  const { server, profile } = await open()
  const type = async (username: string) => {
    const page = new EditProfileBloc(profile)
    void profile.usernameTyped(username)
    page.close()
    await vi.advanceTimersByTimeAsync(0)
  }
  await type('frida')
  expect(profile.state.user?.username).toBe('frida')
  expect(showToast).not.toHaveBeenCalled()
  await type('bob')
  expect(showToast).toHaveBeenLastCalledWith('This name is already taken')
  for (const [code, reason] of [
    ['FORBIDDEN', 'This account can no longer show anything to others'],
    ['BAD_USER_INPUT', 'A name has up to 30 characters, and not only digits'],
    ['INTERNAL_SERVER_ERROR', 'Something went wrong. Try again'],
  ] as const) {
    server.mockOperation(UpdateUserProfile, () => {
      throw new ApiError('No', 'refused', code)
    })
    await type('me.again')
    expect(showToast).toHaveBeenLastCalledWith(reason)
  }
  expect(profile.state.user?.username).toBe('frida')
})

it('retries saving the username when the server is back', async () => {
  const { server, profile } = await open()
  server.mockOperation(UpdateUserProfile, failOffline)
  void profile.usernameTyped('frida')
  await vi.advanceTimersByTimeAsync(1000)
  expect(profile.state).toMatchObject({ usernameStatus: 'failed', user: { username: 'builder7' } })
  server.mockOperation(UpdateUserProfile, ({ username }) => ({
    update_user_profile: { user: { ...frida, username } },
  }))
  server.events.send('ConnectionRestored', {})
  await vi.advanceTimersByTimeAsync(1000)
  expect(profile.state).toMatchObject({ usernameStatus: 'saved', user: { username: 'frida' } })
})

it('restores the country and the picture when changing them fails', async () => {
  const { server, profile } = await open()
  await profile.updatePicture(Promise.resolve(new Blob(['me'])))
  server.mockOperation(UpdateUserProfile, failOffline)
  const country = profile.updateCountry('PT')
  expect(profile.state.user?.countryCode).toBe('PT')
  await expect(country).rejects.toThrow(ApiError)
  await expect(profile.updatePicture(null)).rejects.toThrow(ApiError)
  await expect(profile.updatePicture(Promise.reject(new Error('No picture')))).rejects.toThrow('No picture')
  expect(profile.state).toMatchObject({
    isPictureUpdating: false,
    user: { countryCode: 'AT', pictureUrl: '/frida.webp' },
  })
})

it('advises only anonymous users to sign in, once they have something to lose', async () => {
  const { server, profile } = await open()
  server.events.send('FollowChanged', { userId: 'mira', hasFailed: true })
  expect(profile.state.isSignInAdvised).toBe(false)
  server.events.send('IdeaFavoriteChanged', { ideaId: 'fox' })
  expect(profile.state.isSignInAdvised).toBe(true)
  profile.dismissSignInAdvice()
  server.mockOperation(GetOrCreateUserProfile, () => ({
    get_or_create_user: { user: { ...frida, is_anonymous: false } },
  }))
  await profile.load()
  server.events.send('PartsChanged', {})
  expect(profile.state.isSignInAdvised).toBe(false)
})

it('does not give a name to the next user if the previous one signs out while it waits to be saved', async () => {
  const { server, profile } = await open()
  let finishUpload = () => {}
  server.mockOperation(UpdateUserProfile, async () => {
    await new Promise<void>((resolve) => (finishUpload = resolve))
    return { update_user_profile: { user: frida } }
  })
  void profile.updatePicture(Promise.resolve(new Blob(['x'])))
  await vi.advanceTimersByTimeAsync(0)
  void profile.usernameTyped('frida.knopf')
  await vi.advanceTimersByTimeAsync(1500)
  const waitUntil = vi.fn()
  server.events.send('SignOutStarted', { waitUntil })
  expect(waitUntil).toHaveBeenCalledOnce()
  const guest = { ...frida, id: '8' }
  server.mockOperation(GetOrCreateUserProfile, () => ({ get_or_create_user: { user: guest } }))
  server.events.send('UserChanged', {})
  finishUpload()
  await vi.advanceTimersByTimeAsync(1000)
  expect(server.requestsOf(UpdateUserProfile)).toHaveLength(1)
})
