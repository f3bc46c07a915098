import { useNavigator } from '../../../../core/navigation/navigator'
import { openScanner } from '../../../../core/navigation/open-scanner'
import { Pressable } from '../../../../design-system'
import { useText } from '../../../../l10n'
import { PartsSourceIcon } from '../../../parts-source'
import styles from './add-pocket-card.module.css'

/** Opens the scanner, for users who own some of the missing parts but haven't added them to a pocket yet. */
export function AddPocketCard({ onTap }: { onTap: () => void }) {
  const t = useText()
  const navigator = useNavigator()
  const scan = () => {
    onTap()
    openScanner(navigator, { mode: 'multiscan', source: 'missing_parts_idea' })
  }
  return (
    <Pressable className={styles.card} onClick={scan}>
      <span className={styles.text}>{t("Have some of the parts?\nLet's add them to")}</span>
      <PartsSourceIcon mode="multiscan" size={32} />
      <span className={styles.pockets}>{t('Pockets')}</span>
    </Pressable>
  )
}
