import { useEffect, useRef, useState } from 'react'
import { Mascot, MascotAnimator, mascotSteps, prefersReducedMotion, Pressable } from '../../design-system'
import { useText } from '../../l10n'
import styles from './demo-card.module.css'
import duck from './pictures/duck.webp'
import fox from './pictures/fox.webp'
import parrot from './pictures/parrot.webp'
import penguin from './pictures/penguin.webp'
import robot from './pictures/robot.webp'
import rocket from './pictures/rocket.webp'
import turtle from './pictures/turtle.webp'
import van from './pictures/van.webp'

const builds = [
  { picture: van, colour: '#ff5700' },
  { picture: robot, colour: '#ffb100' },
  { picture: duck, colour: '#fc6bbb' },
  { picture: rocket, colour: '#ffb100' },
  { picture: penguin, colour: '#ff5700' },
  { picture: parrot, colour: '#02754f' },
  { picture: fox, colour: '#1975d6' },
  { picture: turtle, colour: '#8159d1' },
]

/** Shows what can be built, and lets those without bricks at hand try it with a pile of ours. */
export function DemoCard({ onTap }: { onTap: () => void }) {
  const t = useText()
  const [mascot] = useState(() => new MascotAnimator('up'))
  useEffect(() => {
    void mascot.play(mascotSteps.lookUp)
    return () => mascot.stop()
  }, [mascot])

  return (
    <Pressable className={styles.card} onClick={onTap}>
      <Builds />
      <span className={styles.words}>
        <span className={styles.text}>
          {t('Hundreds of builds await.  ')} <span className={styles.call}>{t('Try a demo scan >')}</span>
        </span>
        <Mascot size={50} animator={mascot} />
      </span>
    </Pressable>
  )
}

/** Milliseconds that a build stays in the middle, and that the row takes to the next one. */
const stay = 3000
const step = 800

/** Goes round for ever: the row is there twice, and begins anew where both look the same. */
function Builds() {
  const row = useRef<HTMLSpanElement>(null)
  useEffect(() => {
    if (prefersReducedMotion()) return
    const duration = builds.length * stay
    const frames = builds.flatMap((_, index) => [
      { translate: placeOf(index), offset: (index * stay) / duration },
      {
        translate: placeOf(index),
        offset: ((index + 1) * stay - step) / duration,
        easing: 'cubic-bezier(0.4, 0, 0.2, 1)',
      },
    ])
    const moving = row.current?.animate([...frames, { translate: placeOf(builds.length) }], {
      duration,
      iterations: Infinity,
    })
    return () => moving?.cancel()
  }, [])

  return (
    <span ref={row} className={styles.builds}>
      {[...builds, ...builds].map(({ picture, colour }, index) => (
        <span key={index} className={styles.build} style={{ background: colour }}>
          <img src={picture} alt="" />
        </span>
      ))}
    </span>
  )
}

const placeOf = (index: number) => `calc(var(--tile) * ${-index})`
