import { useRef, type ReactNode, type RefObject } from 'react'
import { useNavigator } from '../../../../core/navigation/navigator'
import { IconButton, useScrolledUnder } from '../../../../design-system'
import { useText } from '../../../../l10n'
import styles from './idea-bar.module.css'

interface CollapsingTitleBarProps {
  name: string | undefined
  /** The page's heading. Once it has scrolled out of view, the bar shows `name`. */
  titleRef: RefObject<HTMLElement | null>
  /** Buttons for the idea, visible once it has loaded. */
  children: ReactNode
  isLoaded: boolean
}

/** Top bar of the idea page and its photos page. */
export function CollapsingTitleBar({ name, titleRef, children, isLoaded }: CollapsingTitleBarProps) {
  const t = useText()
  const navigator = useNavigator()
  const bar = useRef<HTMLElement>(null)
  const isTitleHidden = useScrolledUnder(bar, titleRef, name)
  return (
    <header ref={bar} className={styles.bar}>
      <IconButton
        icon="back-m"
        size={32}
        label={t('Back')}
        data-testid="ideaScreenBackButton"
        onClick={() => navigator.pop()}
      />
      <span className={styles.title} data-shown={isTitleHidden || undefined} aria-hidden>
        {name}
      </span>
      <div className={styles.actions} data-shown={isLoaded || undefined} inert={!isLoaded}>
        {children}
      </div>
    </header>
  )
}
