import { useState } from 'react'
import { openSheet, PrimaryButton } from '../../design-system'
import styles from './text-entry.module.css'

interface TextEntry {
  readonly prompt: string
  /** Hides the typed text, as for a password. */
  readonly isMasked?: boolean
}

/** Asks a tester for a text. Returns undefined if the sheet was closed without one. */
export function openTextEntry(entry: TextEntry): Promise<string | undefined> {
  return openSheet<string>((close) => <TextEntryPanel {...entry} onDone={close} />, {
    label: entry.prompt,
    isFullHeight: true,
  })
}

function TextEntryPanel({ prompt, isMasked, onDone }: TextEntry & { onDone: (text: string) => void }) {
  const [text, setText] = useState('')
  return (
    <form
      className={styles.panel}
      onSubmit={(event) => {
        event.preventDefault()
        if (text) onDone(text)
      }}
    >
      <label className={styles.field}>
        {prompt}
        <input
          type={isMasked ? 'password' : 'text'}
          autoComplete="off"
          autoCapitalize="off"
          // The field gets the focus immediately, because the user opens this sheet only to type.
          // oxlint-disable-next-line jsx-a11y/no-autofocus
          autoFocus
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
      </label>
      <PrimaryButton type="submit" disabled={!text}>
        done
      </PrimaryButton>
    </form>
  )
}
