import { Cell } from '../../../../../design-system'
import { type HapticKind, soundFeedback, type SoundEffect } from '../../../../../platform/sound-feedback'
import type { Section } from '../../section'
import styles from '../../showcase.module.css'

const kinds: HapticKind[] = ['heavyImpact', 'lightImpact', 'mediumImpact', 'selectionClick', 'vibrate']
const sounds: SoundEffect[] = [
  'scanning-started',
  'scanning-finished',
  'scanning-result-good',
  'scanning-result-bad',
  'rotate-photo',
  'post',
  'posted',
  'puzzle-answer-revealed',
  'follow',
  'like',
  'bookmark',
]

export const haptics: Section = {
  title: 'Stavlin Sound and Haptic',
  view: () => (
    <div className={styles.separated}>
      {kinds.map((kind) => (
        <Cell key={kind} onClick={() => soundFeedback.playHapticFeedback(kind)}>
          {kind}
        </Cell>
      ))}
      {sounds.map((sound) => (
        <Cell key={sound} onClick={() => soundFeedback.playSoundEffect(sound)}>
          {sound}
        </Cell>
      ))}
    </div>
  ),
}
