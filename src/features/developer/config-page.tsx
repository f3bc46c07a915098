import { useNavigator } from '../../core/navigation/navigator'
import { route } from '../../core/navigation/route'
import type { PickServices } from '../../core/services'
import { type Experiment, experiments } from '../../core/settings/remote-config'
import { useStateOf } from '../../core/use-state-of'
import { PrimaryButton, Select, TopBar } from '../../design-system'
import { DevConfigBloc, experimentNames } from './config-bloc'
import styles from './config-page.module.css'
import { openTextEntry } from './text-entry'

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/devConfigScreen': object
  }
}

export const devConfigRoute = route('/devConfigScreen', {
  open: (services: PickServices<'preferences' | 'remoteConfig'>) => ({ config: new DevConfigBloc(services) }),
  page: DevConfigPage,
})

const customValue = 'custom value'

function DevConfigPage({ config }: { config: DevConfigBloc }) {
  const navigator = useNavigator()
  const { isEnabled, values } = useStateOf(config)

  const saveChoice = async (experiment: Experiment, choice: string) => {
    if (choice !== customValue) return config.valueChosen(experiment, choice)
    const customText = await openTextEntry({ prompt: `please enter custom value for ${experiment}` })
    if (customText) config.valueChosen(experiment, customText)
  }

  return (
    <>
      <TopBar title="Dev Config Screen" onBack={() => navigator.pop()} />
      <div className={styles.page}>
        <PrimaryButton tone="grey" wide onClick={() => void config.modeSwitched()}>
          {isEnabled ? 'Disable' : 'Enable'} dev config
        </PrimaryButton>
        {experimentNames.map((name) => (
          <Select
            key={name}
            label={name}
            disabled={!isEnabled}
            value={values[name]}
            options={[...new Set([...experiments[name], values[name], customValue])]}
            onChange={(choice) => void saveChoice(name, choice)}
          />
        ))}
      </div>
    </>
  )
}
