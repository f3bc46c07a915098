import type { Section } from './section'
import { buttons } from './sections/buttons'
import { cells } from './sections/cells'
import { colours } from './sections/colours'
import { fields } from './sections/fields'
import { icons } from './sections/icons'
import { messages } from './sections/messages'
import { overlays } from './sections/overlays'
import { type } from './sections/type'

/** In the order of the page. */
export const sections: readonly Section[] = [type, colours, icons, buttons, fields, cells, messages, overlays]
