import { Icon, IconButton, Pressable } from '../../../../design-system'
import { useText } from '../../../../l10n'
import { maxSetCount } from '../idea-page-bloc'
import styles from './set-count-stepper.module.css'

interface SetCountStepperProps {
  count: number
  onChange: (count: number) => void
}

/** Changes how many copies of a set the user owns. */
export function SetCountStepper({ count, onChange }: SetCountStepperProps) {
  const t = useText()
  if (!count)
    return (
      <Pressable name="add" className={styles.add} onClick={() => onChange(1)}>
        <Icon name="plus-m" size={16} />
        {t('Add')}
      </Pressable>
    )
  return (
    <span className={styles.stepper}>
      <IconButton icon="minus-m" size={16} label={t('Remove')} onClick={() => onChange(count - 1)} />
      <output>{count}</output>
      <IconButton
        name="add"
        icon="plus-m"
        size={16}
        label={t('Add')}
        disabled={count >= maxSetCount}
        onClick={() => onChange(count + 1)}
      />
    </span>
  )
}
