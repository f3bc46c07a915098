import { useText } from '../../../l10n'
import styles from './name-field.module.css'

interface NameFieldProps {
  name: string
  /** Whether the typed name is empty or could not be saved. */
  hasError?: boolean
  isLarge?: boolean
  onChange: (name: string) => void
}

/** Accepts letters, digits, dots and underscores. All other characters are removed while typing. */
export function NameField({ name, hasError, isLarge, onChange }: NameFieldProps) {
  const t = useText()
  return (
    <label
      className={isLarge ? `${styles.field} ${styles.large}` : styles.field}
      data-invalid={hasError || undefined}
    >
      @
      <input
        className={styles.input}
        defaultValue={name}
        placeholder={t('batman')}
        aria-label={t('Username')}
        aria-invalid={hasError}
        autoCapitalize="none"
        autoComplete="off"
        spellCheck={false}
        onInput={({ currentTarget: input }) => {
          const cleaned = input.value.replace(/[^a-zA-Z0-9_.]/g, '')
          if (cleaned !== input.value) input.value = cleaned
          onChange(cleaned)
        }}
      />
    </label>
  )
}
