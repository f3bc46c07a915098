import { useState } from 'react'
import {
  RadioMark,
  CountBadge,
  ProgressMark,
  DotBadge,
  LoadingText,
  Skeleton,
  Icon,
  Loader,
  PrimaryButton,
  StepProgress,
  Switch,
  useCountdown,
} from '../../../../design-system'
import { useText } from '../../../../l10n'
import type { Section } from '../section'
import styles from '../showcase.module.css'

export const loading: Section = {
  title: 'Progress and marks',
  view: function Loading() {
    const t = useText()
    const [count, setCount] = useState(52)
    const [isOn, setIsOn] = useState(true)
    const secondsLeft = useCountdown(30, () => {})
    const step = count % 6
    return (
      <div className={styles.stack}>
        <div className={styles.row}>
          <Loader />
          <Loader size="m" />
          <Loader size="s" />
          <LoadingText>{t('Analyzing...')}</LoadingText>
        </div>
        <div className={styles.dark}>
          <StepProgress current={step} count={6} durationMs={5000} />
          <p className="regular-35">{count}</p>
          <StepProgress current={step} count={6} />
        </div>
        <div className={styles.row}>
          <PrimaryButton size="s" tone="grey" onClick={() => setCount(count + 25)}>
            +25
          </PrimaryButton>
          <PrimaryButton size="s" tone="grey" onClick={() => setCount(0)}>
            0
          </PrimaryButton>
          <span className="label-14">{secondsLeft} s</span>
        </div>
        <div className={styles.row}>
          <label className={styles.setting}>
            <Switch on={isOn} onChange={setIsOn} />
            {t('Notifications')}
          </label>
          <Switch on={!isOn} onChange={() => setIsOn(!isOn)} aria-label={t('Notifications')} />
          <Switch on disabled onChange={() => {}} aria-label={t('Notifications')} />
        </div>
        <div className={styles.row}>
          <RadioMark chosen={isOn} />
          <RadioMark chosen={!isOn} />
          <ProgressMark count={0} target={5} />
          <ProgressMark count={3} target={5} />
          <ProgressMark count={5} target={5} />
          <span className={styles.tab}>
            <Icon name="face-tab" />
            <DotBadge visible={isOn} className={styles.dot} />
          </span>
          <CountBadge count={3} />
          <CountBadge count={count} />
          <CountBadge count={4200} />
        </div>
        <div className={styles.placeholder}>
          <Skeleton height={72} columns={2} gap={8} />
        </div>
      </div>
    )
  },
}
