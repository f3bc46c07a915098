import { useEffect, useRef, useState, type FormEvent, type ReactNode } from 'react'
import { maxScanNumber } from '../../core/models/scan-summary'
import { Icon, IconButton, openSheet, PrimaryButton } from '../../design-system'
import { getText, useText } from '../../l10n'
import styles from './pocket-editor.module.css'

export interface PocketLabel {
  readonly number: number
  readonly name: string
}

const maxDigits = String(maxScanNumber).length
/** The server rejects longer names. */
const maxNameLength = 200

/** Asks for the number and the name of a new pocket. Returns undefined if the user closes the sheet. */
export function openNewPocketSheet(number: number): Promise<PocketLabel | undefined> {
  return openEditor({ number, name: '' }, getText()('New pocket'), true)
}

/** Lets the user change a pocket's number and name. Returns undefined if the user cancels. */
export function openPocketEditor(pocket: PocketLabel): Promise<PocketLabel | undefined> {
  return openEditor(pocket, getText()('Edit number and label'), false)
}

function openEditor(pocket: PocketLabel, title: string, isNew: boolean): Promise<PocketLabel | undefined> {
  return openSheet<PocketLabel>(
    (close) => (
      <ScanNumberNameEditor {...pocket} title={title} isNew={isNew} onCancel={() => close()} onSave={close} />
    ),
    { label: title, background: 'black', isFullHeight: true },
  )
}

interface ScanNumberNameEditorProps extends PocketLabel {
  title: string
  /**
   * Whether the pocket is being created. The sheet then has the button "Next" instead of "Cancel" and "Save".
   */
  isNew: boolean
  onCancel: () => void
  onSave: (pocket: PocketLabel) => void
}

function ScanNumberNameEditor({
  title,
  isNew,
  onCancel,
  onSave,
  ...initialLabel
}: ScanNumberNameEditorProps) {
  const t = useText()
  const form = useRef<HTMLFormElement>(null)
  const numberField = useRef<HTMLInputElement>(null)
  const nameField = useRef<HTMLTextAreaElement>(null)
  const [number, setNumber] = useState(String(initialLabel.number))
  const [name, setName] = useState(initialLabel.name)
  const [isNameFocused, setNameFocused] = useState(false)

  useEffect(() => numberField.current?.focus({ preventScroll: true }), [])

  const save = (event: FormEvent) => {
    event.preventDefault()
    if (number) onSave({ number: Number(number), name })
  }

  return (
    <form ref={form} className={styles.editor} onSubmit={save}>
      <header className={styles.header}>
        <h2 className="medium-19">{title}</h2>
        {isNew && <IconButton icon="close-M-thin-enlarged" label={t('Close')} onClick={onCancel} />}
      </header>
      <div className={styles.bag}>
        <input
          ref={numberField}
          className={styles.number}
          aria-label={t('Give your pocket a number')}
          inputMode="numeric"
          autoComplete="off"
          enterKeyHint="next"
          placeholder="0"
          value={number}
          style={{ width: `calc(${Math.max(number.length, 1)} * (1ch + 2px) + 12px)` }}
          onChange={({ target }) => setNumber(target.value.replaceAll(/\D/g, '').slice(0, maxDigits))}
          onKeyDown={(event) => {
            if (event.key !== 'Enter') return
            event.preventDefault()
            nameField.current?.focus()
          }}
        />
        <textarea
          ref={nameField}
          maxLength={maxNameLength}
          className={styles.name}
          aria-label={t('Add a custom label')}
          placeholder={t('Add a custom label')}
          rows={1}
          enterKeyHint="done"
          value={name}
          onChange={({ target }) => setName(target.value.replaceAll('\n', ' '))}
          onFocus={() => setNameFocused(true)}
          onBlur={() => setNameFocused(false)}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
            event.preventDefault()
            form.current?.requestSubmit()
          }}
        />
        <Hint>
          {isNameFocused && t('For example: “Tiles”, “Gray”')}
          {!isNameFocused && number && t('Give your pocket a number')}
          {!isNameFocused && !number && (
            <>
              {t('Pocket number ')}
              <span className="accent">{t('is required')}</span>
            </>
          )}
        </Hint>
        <div className={styles.buttons}>
          {!isNew && (
            <PrimaryButton className={styles.cancel} onClick={onCancel}>
              {t('Cancel')}
            </PrimaryButton>
          )}
          <PrimaryButton
            type="submit"
            disabled={!number}
            className={styles.save}
            icon={isNew ? 'arrow-right-m' : undefined}
            iconAtEnd
          >
            {isNew ? t('Next') : t('Save')}
          </PrimaryButton>
        </div>
      </div>
    </form>
  )
}

function Hint({ children }: { children: ReactNode }) {
  return (
    <p className={styles.hint} aria-live="polite">
      <Icon name="guru" size={21} />
      <span>{children}</span>
    </p>
  )
}
