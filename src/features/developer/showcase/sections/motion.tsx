import { useState } from 'react'
import {
  Appear,
  Flip,
  HintBubble,
  Mascot,
  MascotAnimator,
  mascotSteps,
  PinchZoom,
  PrimaryButton,
  TileReveal,
  useReplay,
} from '../../../../design-system'
import { useText } from '../../../../l10n'
import type { Section } from '../section'
import styles from '../showcase.module.css'

export const motion: Section = {
  title: 'Motion and mascot',
  view: function Motion() {
    const t = useText()
    const [mascot] = useState(() => new MascotAnimator())
    const [isShown, setIsShown] = useState(true)
    const [shakes, setShakes] = useState(0)
    const shaken = useReplay<HTMLButtonElement>('shake', shakes)
    const wiggling = useReplay<HTMLDivElement>('wiggle', isShown)
    return (
      <div className={styles.stack}>
        <div className={styles.stage}>
          <Mascot animator={mascot} size={88} />
          <Mascot habit="look_down" />
          <Mascot habit="scan_03_change" size={44} />
        </div>
        <div className={styles.row}>
          {(['joy', 'wink', 'jump_02_middle'] as const).map((clip) => (
            <PrimaryButton key={clip} size="s" tone="pale" onClick={() => void mascot.playClip(clip)}>
              {clip}
            </PrimaryButton>
          ))}
          {(['choiceStart', 'choiceEnd', 'scan', 'blink'] as const).map((step) => (
            <PrimaryButton
              key={step}
              size="s"
              tone="pale"
              onClick={() => void mascot.play(mascotSteps[step])}
            >
              {step}
            </PrimaryButton>
          ))}
        </div>
        <div className={styles.hint}>
          <HintBubble text={t('Tap on a brick to highlight it on the scan')} visible={isShown} delay={0} />
        </div>
        <div className={styles.row}>
          <PrimaryButton size="s" tone="grey" onClick={() => setIsShown(!isShown)}>
            {isShown ? 'Hide and turn' : 'Show and turn'}
          </PrimaryButton>
          <PrimaryButton ref={shaken} size="s" tone="grey" onClick={() => setShakes(shakes + 1)}>
            Shake
          </PrimaryButton>
        </div>
        {[t('Quick Play'), t('Sets'), t('Pockets')].map((line, index) => (
          <Appear key={line} when={isShown} after={(index + 1) * 300} className="medium-19">
            {line}
          </Appear>
        ))}
        <div className={styles.equal}>
          <div ref={wiggling}>
            <Flip
              turned={!isShown}
              front={<img className={styles.face} src="/pictures/ideas/duck.webp" alt="" />}
              back={<img className={styles.face} src="/pictures/ideas/van.webp" alt="" />}
            />
          </div>
          <TileReveal src="/pictures/ideas/duck.webp" alt="" tiles={isShown ? [0, 5, 6, 9, 10] : all} />
          <PinchZoom>
            <img className={styles.face} src="/pictures/ideas/house.webp" alt="" />
          </PinchZoom>
        </div>
      </div>
    )
  },
}

const all = Array.from({ length: 16 }, (_, tile) => tile)
