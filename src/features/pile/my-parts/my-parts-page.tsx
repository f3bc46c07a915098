import { useNavigator } from '../../../core/navigation/navigator'
import { useStateOf } from '../../../core/use-state-of'
import { TopBar } from '../../../design-system'
import { useText } from '../../../l10n'
import styles from './my-parts-page.module.css'
import type { MyParts } from './my-parts-route'
import { PartsCabinet } from './parts-cabinet'

/** Every part of all pockets, like drawers of a cabinet. */
export function MyPartsPage(parts: MyParts) {
  const t = useText()
  const navigator = useNavigator()
  const count = useStateOf(parts.scans, ({ ownPartCount }) => ownPartCount)
  return (
    <div className={styles.page}>
      <PartsCabinet
        {...parts}
        onPart={(part) => void navigator.push('/partScreen', { partNumber: part.partNumber, part })}
        onPocket={(scanId) => void navigator.push('/scan', { scanId })}
      >
        <TopBar
          title={t('partsCount', { count })}
          backTestId="photoScreenBackButton"
          onBack={() => navigator.pop()}
        />
      </PartsCabinet>
    </div>
  )
}
