import type { Section } from './section'
import { buttons } from './sections/buttons'
import { colours } from './sections/colours'
import { fields } from './sections/fields'
import { guides } from './sections/guides'
import { icons } from './sections/icons'
import { lists } from './sections/lists'
import { loading } from './sections/loading'
import { mascot } from './sections/mascot'
import { messages } from './sections/messages'
import { motion } from './sections/motion'
import { overlays } from './sections/overlays'
import { parts } from './sections/parts'
import { people } from './sections/people'
import { puzzles } from './sections/puzzles'
import { bars } from './sections/samples/bars'
import { bottomMenus } from './sections/samples/bottom-menus'
import { cells } from './sections/samples/cells'
import { haptics } from './sections/samples/haptics'
import { messageBlocks } from './sections/samples/message-blocks'
import { notificationMessages } from './sections/samples/notification-messages'
import { popups } from './sections/samples/popups'
import { pullToRefresh } from './sections/samples/pull-to-refresh'
import { webPages } from './sections/samples/web-pages'
import { type } from './sections/type'

/** Samples of single components. */
export const componentSamples: readonly Section[] = [
  cells,
  messageBlocks,
  bottomMenus,
  popups,
  bars,
  pullToRefresh,
  notificationMessages,
  webPages,
  haptics,
]

/** Components that are not in `componentSamples`, grouped by purpose. */
export const componentFamilies: readonly Section[] = [
  type,
  colours,
  icons,
  buttons,
  fields,
  messages,
  loading,
  parts,
  lists,
  people,
  puzzles,
  motion,
  mascot,
  overlays,
  guides,
]
