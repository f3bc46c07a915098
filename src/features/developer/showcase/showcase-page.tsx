import { useNavigator } from '../../../core/navigation/navigator'
import { route } from '../../../core/navigation/route'
import { Cell, TopBar } from '../../../design-system'
import { componentFamilies, componentSamples } from './sections'
import { Showcase } from './showcase'
import styles from './showcase.module.css'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    '/dev/showcase': ShowcaseArguments
  }
}

interface ShowcaseArguments {
  /** Title of the only section to show; all sections by default. */
  section?: string
}

export const showcaseRoute = route('/dev/showcase', { open: () => ({}), page: ShowcasePage })

/** Shows all components of the design system, or only one section of them. */
function ShowcasePage({ args: { section } }: { args: ShowcaseArguments }) {
  const navigator = useNavigator()
  return (
    <>
      <TopBar className={styles.bar} title={section} onBack={() => navigator.pop()} />
      {section ? (
        <Showcase only={section} />
      ) : (
        <>
          <div className={styles.contents}>
            <h1 className="medium-27">UI Kit Preview</h1>
          </div>
          {[componentSamples, componentFamilies].map((sections, index) => (
            <div key={index} className={styles.group}>
              {sections.map(({ title }) => (
                <Cell
                  key={title}
                  hasArrow
                  onClick={() => void navigator.push('/dev/showcase', { section: title })}
                >
                  {title}
                </Cell>
              ))}
            </div>
          ))}
          <Showcase />
        </>
      )}
    </>
  )
}
