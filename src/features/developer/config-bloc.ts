import type { PickServices } from '../../core/services'
import {
  devConfigPreference,
  type Experiment,
  experiments,
  overridePreference,
} from '../../core/settings/remote-config'
import { StateHolder } from '../../core/state-holder'

interface DevConfigState {
  /** Whether the tester's own values override those from the server. */
  readonly isEnabled: boolean
  readonly values: Readonly<Record<Experiment, string>>
}

export const experimentNames = Object.keys(experiments) as Experiment[]

/** Lets testers choose the variant of each experiment on this phone. */
export class DevConfigBloc extends StateHolder<DevConfigState> {
  constructor(private readonly services: PickServices<'preferences' | 'remoteConfig'>) {
    super(readState(services))
  }

  async modeSwitched(): Promise<void> {
    const { preferences, remoteConfig } = this.services
    preferences.set(devConfigPreference, !this.state.isEnabled)
    this.emit(readState(this.services))
    await remoteConfig.initRemoteConfig()
    this.emit(readState(this.services))
  }

  valueChosen(experiment: Experiment, value: string): void {
    this.services.preferences.set(overridePreference(experiment), value)
    this.emit(readState(this.services))
  }
}

function readState({
  preferences,
  remoteConfig,
}: PickServices<'preferences' | 'remoteConfig'>): DevConfigState {
  const values = experimentNames.map((name) => [name, remoteConfig.readExperimentVariation(name)])
  return {
    isEnabled: preferences.get(devConfigPreference),
    values: Object.fromEntries(values) as Record<Experiment, string>,
  }
}
