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

it('continues at the step where the app was closed, and never starts again, even if saving the answers fails', () => {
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
  const reopened = open()
  reopened.bricksChosen('demo')
  expect(reopened.state.isDone).toBe(true)
  expect(preferences.get(onboardingFinishedPreference)).toBe(true)
  expect(requestsOf(SavePollResult).map(({ poll_result }) => JSON.parse(poll_result))).toEqual([
    { first_answer: null, second_answer: null, selected_categories: ['Ships', 'Plants'] },
  ])
})

it('asks for the scan mode if an experiment says so, even if its settings arrive during the first step', () => {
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
