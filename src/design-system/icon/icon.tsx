import { useSyncExternalStore, type CSSProperties } from 'react'
import { initialIcons } from './initial-icons'
import type { IconDefinition } from './icon-definition'
import styles from './icon.module.css'
import type { lazyIcons } from './lazy-icons'

export type IconName = keyof typeof initialIcons | keyof typeof lazyIcons

interface IconProps {
  name: IconName
  /** The icon's own size when absent. */
  size?: number
  /** A token such as `var(--icon)`; the text's colour when absent. */
  colour?: string
  className?: string
}

/** A picture without a name of its own: what it means is said by the text beside it, or by its button's label. */
export function Icon({ name, ...props }: IconProps) {
  return name in initialIcons ? (
    <Drawing icon={initialIcons[name as keyof typeof initialIcons]} {...props} />
  ) : (
    <LazyIcon name={name as keyof typeof lazyIcons} {...props} />
  )
}

/** Keeps its place until the icons that the first screen doesn't need have come. */
function LazyIcon({ name, ...props }: IconProps & { name: keyof typeof lazyIcons }) {
  const icons = useSyncExternalStore(subscribe, () => loaded)
  return <Drawing icon={icons?.[name] ?? { picture: '' }} {...props} />
}

function Drawing({ icon, size, colour, className }: { icon: IconDefinition } & Omit<IconProps, 'name'>) {
  const { picture: Picture, filled, colour: ownColour, size: ownSize = 24 } = icon
  const [width, height] = size ? [size, size] : typeof ownSize === 'number' ? [ownSize, ownSize] : ownSize
  const frame = {
    'aria-hidden': true,
    className: [styles.icon, filled && styles.filled, className].filter(Boolean).join(' '),
    style: { width, height, color: colour ?? ownColour } satisfies CSSProperties,
  }
  return typeof Picture === 'string' ? (
    <span {...frame} dangerouslySetInnerHTML={{ __html: Picture }} />
  ) : (
    <span {...frame}>
      <Picture preserveAspectRatio="xMidYMid slice" />
    </span>
  )
}

let loaded: typeof lazyIcons | undefined
let loading: Promise<void> | undefined
const waiting = new Set<() => void>()

function subscribe(listener: () => void): () => void {
  waiting.add(listener)
  void load()
  return () => void waiting.delete(listener)
}

function load(): Promise<void> {
  loading ??= import('./lazy-icons').then(
    (module) => {
      loaded = module.lazyIcons
      for (const listener of [...waiting]) listener()
    },
    // The next icon that is shown tries again.
    () => void (loading = undefined),
  )
  return loading
}

// Ahead of the first need, but after the first screen.
setTimeout(() => void load(), 1500)
