import { expect, it, vi } from 'vitest'
import { onboardingFinishedPreference } from '../../../core/settings/settings-bloc'
import { failOffline, testServices } from '../../../core/testing'
import { SavePollResult } from '../operations.generated'
import { FirstRunBloc } from './first-run-bloc'
import { type GenreName, genres } from './genres'

function openFirstRun(stored?: Record<string, string>) {
  const services = testServices(stored)
  const remoteConfig = { isFirstGameEnabled: false }
  const workshopModeChanged = vi.fn()
  const open = () =>
    new FirstRunBloc({
      ...services,
      remoteConfig: remoteConfig as never,
      settings: { reloadOnboardingFlags() {} } as never,
      userParts: { workshopModeChanged } as never,
    })
  return { ...services, remoteConfig, workshopModeChanged, open }
}

it('goes on where the app was closed, and is over for good though the answers could not be saved', () => {
  const { open, mockOperation, requestsOf, preferences } = openFirstRun()
  mockOperation(SavePollResult, failOffline)
  open().nextTapped()
  const firstRun = open()
  expect(firstRun.state.step).toBe(2)

  const names = Object.keys(genres).toReversed() as GenreName[]
  for (const name of names) firstRun.genreToggled(name)
  expect(firstRun.state.genres).toEqual(names.slice(0, 8))
  for (const name of names.slice(2, 8)) firstRun.genreToggled(name)
  firstRun.genresChosen()
  const last = open()
  last.bricksChosen('demo')
  expect(last.state.isDone).toBe(true)
  expect(preferences.get(onboardingFinishedPreference)).toBe(true)
  expect(requestsOf(SavePollResult).map(({ poll_result }) => JSON.parse(poll_result))).toEqual([
    { first_answer: null, second_answer: null, selected_categories: ['Ships', 'Plants'] },
  ])
})

it('asks for the way to build where an experiment wants it, though that became known during the film', () => {
  const { open, mockOperation, remoteConfig, tracked, workshopModeChanged } = openFirstRun()
  mockOperation(SavePollResult, failOffline)
  const firstRun = open()
  remoteConfig.isFirstGameEnabled = true
  firstRun.nextTapped()
  expect(firstRun.state).toMatchObject({ step: 2, asksForMode: true })
  firstRun.modeChosen('multiscan')
  expect(firstRun.state).toMatchObject({ step: 2, isDone: true })
  expect(workshopModeChanged).toHaveBeenCalledWith('multiscan')
  expect(tracked).toContainEqual([
    'onboarding_categories_next_tapped',
    { source: 'onboarding', chosen: 'pockets' },
  ])
})
