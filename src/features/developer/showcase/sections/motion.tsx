import { useState } from 'react'
import {
  Appear,
  Flip,
  HintBubble,
  MotionToken,
  PinchZoom,
  PrimaryButton,
  Spotlight,
  TileReveal,
  useReplay,
} from '../../../../design-system'
import { useText } from '../../../../l10n'
import type { Section } from '../section'
import styles from '../showcase.module.css'

export const motion: Section = {
  title: 'Motion',
  view: function Motion() {
    const t = useText()
    const [isShown, setIsShown] = useState(true)
    const [shakes, setShakes] = useState(0)
    const shakeButton = useReplay<HTMLButtonElement>('shake', shakes)
    const wiggleBox = useReplay<HTMLDivElement>('wiggle', isShown)
    return (
      <div className={styles.stack}>
        <button
          type="button"
          className={styles.tokens}
          onClick={({ currentTarget }) => animateTokens(currentTarget)}
        >
          {Object.keys(MotionToken).map((name) => (
            <span key={name}>{name}</span>
          ))}
        </button>
        <div className={styles.hint}>
          <HintBubble text={t('Tap on a brick to highlight it on the scan')} visible={isShown} delayMs={0} />
        </div>
        <div className={styles.row}>
          <PrimaryButton size="s" tone="grey" onClick={() => setIsShown(!isShown)}>
            {isShown ? 'Hide and turn' : 'Show and turn'}
          </PrimaryButton>
          <PrimaryButton ref={shakeButton} size="s" tone="grey" onClick={() => setShakes(shakes + 1)}>
            Shake
          </PrimaryButton>
        </div>
        {[t('Quick Play'), t('Sets'), t('Pockets')].map((line, index) => (
          <Appear key={line} delayMs={(index + 1) * 300} className="medium-19">
            {line}
          </Appear>
        ))}
        <div className={styles.equalColumns}>
          <div ref={wiggleBox}>
            <Flip
              isFlipped={!isShown}
              front={<img className={styles.face} src="/pictures/ideas/duck.webp" alt="" />}
              back={<img className={styles.face} src="/pictures/ideas/van.webp" alt="" />}
            />
          </div>
          <TileReveal src="/pictures/ideas/duck.webp" tiles={isShown ? [0, 5, 6, 9, 10] : allTiles} />
          <PinchZoom>
            <img className={styles.face} src="/pictures/ideas/house.webp" alt="" />
          </PinchZoom>
        </div>
        <div className={styles.scan}>
          <img src="/pictures/ideas/house.webp" alt="" />
          <Spotlight target={isShown ? roof : wall} veil={isShown ? 'dark' : 'white'} />
        </div>
      </div>
    )
  },
}

const allTiles = Array.from({ length: 16 }, (_, tile) => tile)
const roof = { left: 130, top: 90, width: 120, height: 80 }
const wall = { left: 60, top: 200, width: 160, height: 90 }

/** Moves one label for each motion token, with the token's duration and easing. */
function animateTokens(track: HTMLElement): void {
  const tokens = Object.values(MotionToken)
  for (const [index, element] of [...track.children].entries())
    element.animate([{ translate: '0' }, { translate: `${track.clientWidth / 2}px` }], {
      ...tokens[index],
      fill: 'none',
    })
}
