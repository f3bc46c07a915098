import { useEffect, useRef, useState } from 'react'
import { Icon, Mascot, MascotAnimator, Pressable } from '../../design-system'
import { useText } from '../../l10n'
import styles from './ideas-tip.module.css'

interface IdeasTipProps {
  /** The mascot is glad about a new scan. */
  scanDate: Date | null
  onTap: () => void
}

/** Points at the tab where the ideas are. */
export function IdeasTip({ scanDate, onTap }: IdeasTipProps) {
  const t = useText()
  const [mascot] = useState(() => new MascotAnimator())
  const scanTime = scanDate?.getTime()
  const greeted = useRef(scanTime)

  useEffect(() => {
    const isNew = greeted.current !== scanTime
    greeted.current = scanTime
    void mascot.play({ first: isNew ? ['joy', 'look_down'] : [400, 'look_down'], again: [5000, 'blink'] })
    return () => mascot.stop()
  }, [mascot, scanTime])

  return (
    <Pressable className={styles.tip} onClick={onTap}>
      <span className={styles.text}>
        {t('Enough bricks for a nice little build. ')}
        <span className={styles.call}>{t('Let’s go!')}</span>
      </span>
      <Mascot size={50} animator={mascot} />
      <Icon name="motivator_ic" className={styles.arrow} />
    </Pressable>
  )
}
