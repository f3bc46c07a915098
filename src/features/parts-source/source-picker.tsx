import { type CSSProperties, type ReactNode, type RefObject, useEffect, useRef, useState } from 'react'
import { type ScanMode, scanModes } from '../../core/models/scan-mode'
import { useNavigator } from '../../core/navigation/navigator'
import { useBackHandler } from '../../core/navigation/use-back-handler'
import { useStateOf } from '../../core/use-state-of'
import { Icon, findScrollParent } from '../../design-system'
import { useText } from '../../l10n'
import { sourceTitles } from './source-name'
import styles from './source-picker.module.css'
import { SourceRow } from './source-row'
import { hasParts, type UserPartsDataBloc } from './user-parts-bloc'

/** A pinned picker shrinks by this height, from 76px to 28px. */
const maxShrinkPx = 48

interface PartsSourcePickerProps {
  userParts: UserPartsDataBloc
  /** The selected source. Defaults to the one that the ideas are matched against. */
  selected?: ScanMode | null
  /**
   * Called with the tapped source if it has bricks. Without `onSelect`, the ideas are matched against that
   * source.
   */
  onSelect?: (mode: ScanMode) => void
  /** Whether the picker stays at the top when the page is scrolled, shrunk to a row of 28px. */
  isPinned?: boolean
  /** Whether to slide in. Set this if the picker appears on a page that is already visible. */
  slidesIn?: boolean
}

/**
 * Shows which bricks the ideas are matched against (quick play, sets or pockets), and lets the user change
 * that. Has to be placed at the top of a scrollable page.
 */
export function PartsSourcePicker({ selected, ...props }: PartsSourcePickerProps) {
  const selectedSource = useStateOf(props.userParts, (state) => state.selectedSource)
  const current = selected === undefined ? selectedSource : selected
  return current && <Picker {...props} current={current} />
}

interface PickerProps extends Omit<PartsSourcePickerProps, 'selected'> {
  current: ScanMode
}

function Picker({ userParts, current, onSelect, isPinned, slidesIn }: PickerProps) {
  const t = useText()
  const navigator = useNavigator()
  const data = useStateOf(userParts, (state) => state.data)
  const [isOpen, setIsOpen] = useState(false)
  const header = useRef<HTMLElement>(null)
  useScrollEffects(header, isOpen, setIsOpen)
  useBackHandler(isOpen, () => setIsOpen(false))

  const handleTap = (mode: ScanMode) => {
    userParts.sourceTapped(mode, isOpen)
    setIsOpen(!isOpen)
    if (!isOpen) return
    if (!hasParts(data, mode)) {
      userParts.workshopModeChanged(mode)
      navigator.selectTab('workshop')
    } else if (onSelect) onSelect(mode)
    else userParts.partsSourceSelected(mode)
  }

  return (
    <header
      ref={header}
      className={styles.picker}
      data-open={isOpen || undefined}
      data-pinned={isPinned || undefined}
      data-sliding-in={slidesIn || undefined}
      style={{ '--max-shrink': `${maxShrinkPx}px` } as CSSProperties}
    >
      {isOpen && <div className={styles.backdrop} onPointerDown={() => setIsOpen(false)} />}
      <div className={styles.panel} data-demo={(current === 'single' && data.isDemo) || undefined}>
        <Fold isOpen={isOpen}>
          <p className={styles.title}>{t('Match ideas with the\u00a0bricks you have')}</p>
        </Fold>
        {scanModes.map((mode) => (
          <Fold key={mode} isOpen={isOpen || mode === current}>
            <SourceRow
              mode={mode}
              data={data}
              isSelected={mode === current}
              isOpen={isOpen}
              onTap={() => handleTap(mode)}
            />
          </Fold>
        ))}
        {isPinned && (
          <button
            type="button"
            className={styles.compactRow}
            tabIndex={-1}
            aria-hidden
            onClick={() => handleTap(current)}
          >
            {t(sourceTitles[current])} · {t('bricksCount', { count: data[current].brickCount })}
            <Icon name="arrow-up-down" size={16} />
          </button>
        )}
      </div>
    </header>
  )
}

function Fold({ isOpen, children }: { isOpen: boolean; children: ReactNode }) {
  return (
    <div className={styles.fold} data-open={isOpen || undefined} inert={!isOpen}>
      <div>{children}</div>
    </div>
  )
}

/** Shrinks a pinned picker as the page is scrolled. An open picker closes after 24px of scrolling. */
function useScrollEffects(
  header: RefObject<HTMLElement | null>,
  isOpen: boolean,
  setIsOpen: (isOpen: boolean) => void,
): void {
  useEffect(() => {
    const scroller = findScrollParent(header.current)
    if (!scroller) return
    const initialScrollTop = scroller.scrollTop
    const handleScroll = () => {
      const shrink = Math.min(1, Math.max(0, scroller.scrollTop / maxShrinkPx))
      header.current?.style.setProperty('--shrink', String(shrink))
      header.current?.toggleAttribute('data-compact', shrink > 0.5)
      if (isOpen && Math.abs(scroller.scrollTop - initialScrollTop) > 24) setIsOpen(false)
    }
    handleScroll()
    scroller.addEventListener('scroll', handleScroll, { passive: true })
    return () => scroller.removeEventListener('scroll', handleScroll)
  }, [header, isOpen, setIsOpen])
}
