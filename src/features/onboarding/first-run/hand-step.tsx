import { useEffect, useState } from 'react'
import { Appear, Icon, Mascot, MascotAnimator, Pressable, PrimaryButton } from '../../../design-system'
import { useText } from '../../../l10n'
import styles from './hand.module.css'
import friends from './pictures/friends.webp'

interface HandStepProps {
  onBack: () => void
  onChosen: (bricks: 'own' | 'demo') => void
}

/** The last step: bricks on the floor, or ours. The picture says what comes of them. */
export function HandStep({ onBack, onChosen }: HandStepProps) {
  const t = useText()
  const [mascot] = useState(() => new MascotAnimator('up'))
  useEffect(() => {
    void mascot.play({ first: ['look_up'], again: [2400, 'blink', 1800, 'look_up'] })
    return () => mascot.stop()
  }, [mascot])
  const [call, question] = t('Now let’s build something!\nDo you have any parts on hand?').split('\n')

  return (
    <section className={styles.page}>
      <div className={styles.picture}>
        <img src={friends} alt="" />
        <Pressable className={styles.step} aria-label={`${t('Back')}, 3/3`} onClick={onBack}>
          <Icon name="back-m" size={20} />
          3/3
        </Pressable>
      </div>
      <header className={styles.head}>
        <Appear after={300} className={styles.words}>
          <h1 className={styles.title}>{call}</h1>
          <p className={styles.question}>{question}</p>
        </Appear>
        <Mascot size={72} animator={mascot} className={styles.mascot} />
      </header>
      <Appear after={700} className={styles.buttons}>
        <PrimaryButton wide icon="single-data-source" onClick={() => onChosen('own')}>
          {t('Yes! Let’s scan')}
        </PrimaryButton>
        <PrimaryButton wide tone="grey" onClick={() => onChosen('demo')}>
          {t('Nope! (Try demo)')}
        </PrimaryButton>
      </Appear>
    </section>
  )
}
