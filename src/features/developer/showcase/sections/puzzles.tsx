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
const looksDown = { loop: [2000, 'look_down'] } as const

/** Cards, shapes, and how a great moment is shown. */
export const puzzles: Section = {
  title: 'Puzzles and great moments',
  background: 'grey',
  view: function Puzzles() {
    const t = useText()
    const [bursts, setBursts] = useState(0)
    const [isTurned, setIsTurned] = useState(false)
    const [front = '', back = ''] = isTurned ? backs : backs.toReversed()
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
            onTap={() => setIsTurned(!isTurned)}
          >
            <img src={back} alt="" />
          </Thumbnail>
        </div>
        <MascotHead title={t('Choose your way of building')} text={t('Choose color')} mascot={looksDown} />
        <div className={styles.party}>
          {bursts > 0 && <BrickBurst key={bursts} />}
          <PrimaryButton wide onClick={() => setBursts(bursts + 1)}>
            {t('Done')}
          </PrimaryButton>
        </div>
      </div>
    )
  },
}
