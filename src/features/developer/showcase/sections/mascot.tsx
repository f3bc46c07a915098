import { useState } from 'react'
import {
  type ClipName,
  clips,
  Mascot,
  MascotAnimator,
  mascotSteps,
  PrimaryButton,
} from '../../../../design-system'
import type { Section } from '../section'
import styles from '../showcase.module.css'

export const mascot: Section = {
  title: 'Mascot',
  view: function MascotClips() {
    const [animator] = useState(() => new MascotAnimator())
    return (
      <>
        <div className={styles.stage}>
          <Mascot animator={animator} size={120} />
          <Mascot idleClip="look_down" />
          <Mascot idleClip="scan_03_change" size={44} />
        </div>
        <div className={styles.row}>
          {Object.entries(mascotSteps).map(([name, step]) => (
            <PrimaryButton key={name} size="s" tone="grey" onClick={() => void animator.play(step)}>
              {name}
            </PrimaryButton>
          ))}
        </div>
        <div className={styles.row}>
          {(Object.keys(clips) as ClipName[]).map((clip) => (
            <PrimaryButton key={clip} size="s" tone="pale" onClick={() => void animator.playClip(clip)}>
              {clip}
            </PrimaryButton>
          ))}
        </div>
      </>
    )
  },
}
