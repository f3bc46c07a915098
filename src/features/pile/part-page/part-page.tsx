import { useNavigator } from '../../../core/navigation/navigator'
import { useStateOf } from '../../../core/use-state-of'
import { PartEditTip } from '../../part-tips'
import { ColourBar } from '../colours/colour-bar'
import { PocketSections } from '../tiles/pocket-sections'
import { PartHeader } from './part-header'
import type { PartPageBloc } from './part-page-bloc'
import styles from './part-page.module.css'

/** Shows all bricks of one part, by pocket. The user can remove and restore them. */
export function PartPage({ page }: { page: PartPageBloc }) {
  const navigator = useNavigator()
  const isDue = useStateOf(page.pile, ({ bricks }) => bricks.length > 0)
  return (
    <PartEditTip
      tips={page.services.tips}
      type="partRemove"
      isDue={isDue}
      targetSelector="[data-testid=recognition_scan_is_loaded]"
    >
      <div className={styles.page}>
        <PartHeader page={page} onBack={() => navigator.pop()} />
        <ColourBar page={page} className={styles.colours} />
        <PocketSections page={page} onPocketTap={(scanId) => void navigator.push('/scan', { scanId })} />
      </div>
    </PartEditTip>
  )
}
