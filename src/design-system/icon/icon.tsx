import { useSyncExternalStore, type CSSProperties } from 'react'
import { initialIcons } from './initial-icons'
import type { IconDefinition } from './icon-definition'
import styles from './icon.module.css'
import type { lazyIcons } from './lazy-icons'

export type IconName = keyof typeof initialIcons | keyof typeof lazyIcons

interface IconProps {
  name: IconName
  /** Size in pixels. Default: the size in the icon's definition. */
  size?: number
  /**
   * CSS colour, such as `var(--icon)`. Default: the colour in the icon's definition, or else the text colour.
   */
  colour?: string
  className?: string
}

/** Icon that screen readers ignore. The text beside it or the label of its button has to name it. */
export function Icon({ name, ...props }: IconProps) {
  return name in initialIcons ? (
    <IconImage icon={initialIcons[name as keyof typeof initialIcons]} {...props} />
  ) : (
    <LazyIcon name={name as keyof typeof lazyIcons} {...props} />
  )
}

/** Icon that the first screen doesn't need. Reserves its space until the icons have loaded. */
function LazyIcon({ name, ...props }: IconProps & { name: keyof typeof lazyIcons }) {
  const icons = useSyncExternalStore(subscribe, () => loadedIcons)
  return <IconImage icon={icons?.[name] ?? { picture: '' }} {...props} />
}

function IconImage({ icon, size, colour, className }: { icon: IconDefinition } & Omit<IconProps, 'name'>) {
  const { picture: Picture, filled, colour: defaultColour, size: defaultSize = 24 } = icon
  const [width, height] = size
    ? [size, size]
    : typeof defaultSize === 'number'
      ? [defaultSize, defaultSize]
      : defaultSize
  const frameProps = {
    'aria-hidden': true,
    className: [styles.icon, filled && styles.filled, className].filter(Boolean).join(' '),
    style: { width, height, color: colour ?? defaultColour } satisfies CSSProperties,
  }
  return typeof Picture === 'string' ? (
    <span {...frameProps} dangerouslySetInnerHTML={{ __html: Picture }} />
  ) : (
    <span {...frameProps}>
      <Picture preserveAspectRatio="xMidYMid slice" />
    </span>
  )
}

let loadedIcons: typeof lazyIcons | undefined
let pendingImport: Promise<void> | undefined
const listeners = new Set<() => void>()

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  void loadIcons()
  return () => void listeners.delete(listener)
}

function loadIcons(): Promise<void> {
  pendingImport ??= import('./lazy-icons').then(
    (module) => {
      loadedIcons = module.lazyIcons
      for (const listener of [...listeners]) listener()
    },
    // Lets the next icon that is rendered retry the import.
    () => void (pendingImport = undefined),
  )
  return pendingImport
}

// Loads the lazy icons before they are needed, but after the first screen.
setTimeout(() => void loadIcons(), 1500)
