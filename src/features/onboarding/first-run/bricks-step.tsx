import { Appear, AppImage, Icon, MascotHead, Pressable, PrimaryButton } from '../../../design-system'
import { useText } from '../../../l10n'
import styles from './bricks-step.module.css'
import friends from './pictures/friends.webp'

/** The mascot looks up at the photo. */
const mascotAnimation = { intro: ['look_up'], loop: [2400, 'blink', 1800, 'look_up'] } as const

interface BricksStepProps {
  onBack: () => void
  onChosen: (bricks: 'own' | 'demo') => void
}

/** Last step: lets the user choose between scanning their own bricks and trying the demo. */
export function BricksStep({ onBack, onChosen }: BricksStepProps) {
  const t = useText()
  const [title, question] = t('Now let’s build something!\nDo you have any parts on hand?').split('\n')

  return (
    <section className={styles.page}>
      <div className={styles.picture}>
        <AppImage src={friends} alt="" fit="cover" className={styles.photo} />
        <Pressable className={styles.backButton} aria-label={`${t('Back')}, 3/3`} onClick={onBack}>
          <Icon name="back-m" size={20} />
          3/3
        </Pressable>
      </div>
      <MascotHead title={title!} text={question} animation={mascotAnimation} />
      <Appear delayMs={700} className={styles.buttons}>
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
