import { type ReactNode, useEffect, useRef } from 'react'
import { Mascot, mascotSteps, prefersReducedMotion, Pressable } from '../../design-system'
import { type Text, useText } from '../../l10n'
import { PocketBag } from '../pockets'
import styles from './motivator-card.module.css'
import duck from './pictures/duck.webp'
import fox from './pictures/fox.webp'
import parrot from './pictures/parrot.webp'
import penguin from './pictures/penguin.webp'
import blues from './pictures/pocket-blues.webp'
import garden from './pictures/pocket-garden.webp'
import reds from './pictures/pocket-reds.webp'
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

interface CardProps {
  onTap: () => void
}

/** Shows examples of builds, and starts a demo scan for users without bricks at hand. */
export function DemoCard({ onTap }: CardProps) {
  return (
    <MotivatorCard text="Hundreds of builds await.  " callToAction="Try a demo scan >" onTap={onTap}>
      <Builds />
    </MotivatorCard>
  )
}

/** Shows what users can build from the bricks of their sets. */
export function SetsCard({ onTap }: CardProps) {
  return (
    <MotivatorCard text="Rebuild your sets " callToAction="into something new >" onTap={onTap}>
      <Builds isPlain />
    </MotivatorCard>
  )
}

/** Opens the introduction to pockets. */
export function PocketsCard({ onTap }: CardProps) {
  return (
    <MotivatorCard text="Build big. Use every brick. " callToAction="Learn about pockets >" onTap={onTap}>
      <span className={styles.bags}>
        <PocketBag photo={reds} number={1} className={styles.bag} tiltDegrees={-4} />
        <PocketBag photo={garden} number={2} className={styles.bag} tiltDegrees={2} />
        <PocketBag photo={blues} number={3} className={styles.bag} tiltDegrees={5} />
      </span>
    </MotivatorCard>
  )
}

interface MotivatorCardProps extends CardProps {
  text: Text
  /** End of the sentence that `text` begins, in orange. */
  callToAction: Text
  children: ReactNode
}

function MotivatorCard({ text, callToAction, onTap, children }: MotivatorCardProps) {
  const t = useText()

  return (
    <Pressable className={styles.card} onClick={onTap}>
      {children}
      <span className={styles.words}>
        <span className={styles.text}>
          {t(text)} <span className={styles.callToAction}>{t(callToAction)}</span>
        </span>
        <Mascot size={50} pose="up" animation={mascotSteps.lookUp} />
      </span>
    </Pressable>
  )
}

/** Time for each build, including the transition to the next one. */
const slideMs = 3000
const transitionMs = 800

/**
 * Endless slide show. The builds are rendered twice, so that the row can jump back to its start unnoticed.
 */
function Builds({ isPlain }: { isPlain?: boolean }) {
  const row = useRef<HTMLSpanElement>(null)
  useEffect(() => {
    if (prefersReducedMotion()) return
    const duration = builds.length * slideMs
    const frames = builds.flatMap((_, index) => [
      { translate: translateTo(index), offset: (index * slideMs) / duration },
      {
        translate: translateTo(index),
        offset: ((index + 1) * slideMs - transitionMs) / duration,
        easing: 'cubic-bezier(0.4, 0, 0.2, 1)',
      },
    ])
    const animation = row.current?.animate([...frames, { translate: translateTo(builds.length) }], {
      duration,
      iterations: Infinity,
    })
    return () => animation?.cancel()
  }, [])

  return (
    <span ref={row} className={styles.builds}>
      {[...builds, ...builds].map(({ picture, colour }, index) => (
        <span key={index} className={styles.build} style={{ background: isPlain ? 'var(--grey-1)' : colour }}>
          <img src={picture} alt="" />
        </span>
      ))}
    </span>
  )
}

const translateTo = (index: number) => `calc(var(--tile) * ${-index})`
