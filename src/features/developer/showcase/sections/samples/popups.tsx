import type { ReactNode } from 'react'
import { AppImage, Cell, Dialog, Mascot, openDialog } from '../../../../../design-system'
import type { Section } from '../../section'
import styles from '../../showcase.module.css'

interface Popup {
  readonly name: string
  readonly title: string
  readonly text?: string
  readonly picture?: ReactNode
  readonly isDark?: boolean
  readonly isInRow?: boolean
  /** `red` is for answers that can't be undone. */
  readonly answers: readonly { readonly label: string; readonly colour?: 'red' | 'blue' }[]
}

const directions = { title: 'Where are you going next?', text: 'Here are the options' }
const [left, right, forward] = [{ label: 'Left' }, { label: 'Right' }, { label: 'Forward' }]
const discard = {
  title: 'Discard current scanning?',
  text: 'All the progress of the recognitionn process will be lost',
  isInRow: true,
  answers: [{ label: 'Cancel' }, { label: 'Discard', colour: 'red' }],
} as const

const popupSamples: readonly Popup[] = [
  {
    name: 'example 1',
    title: 'Quick check. How’re you feeling right now?',
    text: 'Just choose which option suits best to your current state.',
    answers: [{ label: 'Relaxed' }, { label: 'Worried' }, { label: 'Blue', colour: 'blue' }],
  },
  {
    name: 'example 2',
    title: 'All your data will be deleted permanently. Are you sure?',
    text: 'It means you wil loose your photos of creations and likes, profile with your username and other saved items. This cannot be undone.',
    picture: <Mascot size={56} />,
    answers: [{ label: 'Yes, delete my account', colour: 'red' }, { label: 'No, let’s keep it' }],
  },
  {
    name: 'example 3',
    title: 'Looks like you’re deleting your profile picture. It’s beautifull. Are you sure?',
    picture: (
      <AppImage
        src="/pictures/ideas/duck.webp"
        alt=""
        fit="cover"
        width={56}
        height={56}
        className={styles.round}
      />
    ),
    isInRow: true,
    answers: [{ label: 'Cancel' }, { label: 'Yes, delete it', colour: 'red' }],
  },
  { name: 'options / vertical 1', ...directions, answers: [forward] },
  { name: 'options / vertical 2', ...directions, answers: [left, right] },
  { name: 'options / vertical 3', ...directions, answers: [left, right, forward] },
  { name: 'options / horizontal', ...directions, isInRow: true, answers: [left, right] },
  { name: 'color scheme / light', ...discard },
  { name: 'color scheme / dark', ...discard, isDark: true },
]

export const popups: Section = {
  title: 'StavlinPopUp',
  view: () => (
    <div className={styles.separated}>
      {popupSamples.map((popup) => (
        <Cell
          key={popup.name}
          onClick={() => void openDialog((close) => <PopupSample {...popup} onAnswer={() => close()} />)}
        >
          {popup.name}
        </Cell>
      ))}
    </div>
  ),
}

function PopupSample({ answers, onAnswer, ...dialog }: Popup & { onAnswer: () => void }) {
  return (
    <Dialog isSmall {...dialog}>
      {answers.map(({ label, colour }) => (
        <Cell key={label} isCentred style={{ color: colour && `var(--${colour})` }} onClick={onAnswer}>
          {label}
        </Cell>
      ))}
    </Dialog>
  )
}
