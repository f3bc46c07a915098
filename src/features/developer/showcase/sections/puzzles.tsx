import { useState } from 'react'
import {
  BrickBurst,
  CardFan,
  MascotHead,
  PrimaryButton,
  Silhouette,
  Thumbnail,
} from '../../../../design-system'
import { useText } from '../../../../l10n'
import type { Section } from '../section'
import styles from '../showcase.module.css'

const backs = ['duck', 'van', 'house', 'toast-robot'].map((name) => `/pictures/ideas/${name}.webp`)
const lookDown = { loop: [2000, 'look_down'] } as const

/** Cards, silhouettes, and the animation for a success. */
export const puzzles: Section = {
  title: 'Puzzles and great moments',
  background: 'grey',
  view: function Puzzles() {
    const t = useText()
    const [burstCount, setBurstCount] = useState(0)
    const [isFlipped, setIsFlipped] = useState(false)
    const [front = '', back = ''] = isFlipped ? backs : backs.toReversed()
    return (
      <div className={styles.stack}>
        <div className={styles.stage}>
          <CardFan backs={backs} />
          <Silhouette src="/pictures/parts/3039/green.webp" className={styles.shape} />
        </div>
        <div className={styles.scan}>
          <img src={front} alt="" />
          <Thumbnail
            label="Turn"
            shape="square"
            className={styles.corner}
            onTap={() => setIsFlipped(!isFlipped)}
          >
            <img src={back} alt="" />
          </Thumbnail>
        </div>
        <MascotHead title={t('Choose your way of building')} text={t('Choose color')} animation={lookDown} />
        <div className={styles.celebration}>
          {burstCount > 0 && <BrickBurst key={burstCount} />}
          <PrimaryButton wide onClick={() => setBurstCount(burstCount + 1)}>
            {t('Done')}
          </PrimaryButton>
        </div>
      </div>
    )
  },
}
