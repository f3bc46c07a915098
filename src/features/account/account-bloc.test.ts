import { expect, test, vi } from 'vitest'
import { testServices } from '../../core/testing'
import { ideasFiltersPreference } from '../ideas'
import { AccountBloc } from './account-bloc'

test('the user who follows a deleted account starts without its filters for ideas', async () => {
  // Deleting the photos takes longer than loading the new user's ideas.
  vi.stubGlobal('caches', { open: () => new Promise(() => {}) })
  const { preferences } = testServices()
  preferences.set(ideasFiltersPreference, { matchThresholdKey: 1, buildableSizeKey: 'LARGE' })
  const auth = { state: { userId: '1', signOutStatus: 'success' }, deleteAccountRequested: async () => {} }
  const services = { auth, preferences, status: { onForeground: () => () => {} }, profile: { state: {} } }
  void new AccountBloc(services as never).deleteAccount()
  await vi.waitFor(() => expect(preferences.has(ideasFiltersPreference)).toBe(false))
})
