import {
  ArrowLeft,
  ChevronLeft,
  ChevronRight,
  FaceSlightlySmiling,
  Focus,
  Lightbulb,
  Package,
  Plus,
  Puzzle,
  RefreshCw,
  X,
  Search,
  LayoutGrid,
  Maximize2,
  ChevronsUpDown,
} from 'lucide-react'
import brick from './own/brick.svg?raw'
import faceFilled from './own/face-filled.svg?raw'
import planet from './own/planet.svg?raw'
import planetFilled from './own/planet-filled.svg?raw'
import pocket from './own/pocket.svg?raw'
import type { IconDefinition } from './icon-definition'

/** Icons that the first screen needs. All others are in `lazyIcons`. */
export const initialIcons = {
  'workshop-tab': { picture: brick, size: 32 },
  'workshop-tab-selected': { picture: brick, filled: true, size: 32 },
  'ideas-tab': { picture: Lightbulb, size: 32 },
  'ideas-tab-selected': { picture: Lightbulb, filled: true, size: 32 },
  'puzzle-tab': { picture: Puzzle, size: 32 },
  'puzzle-tab-selected': { picture: Puzzle, filled: true, size: 32 },
  'planet-tab': { picture: planet, size: 32 },
  'planet-tab-selected': { picture: planetFilled, size: 32 },
  'face-tab': { picture: FaceSlightlySmiling, size: 32 },
  'face-tab-selected': { picture: faceFilled, size: 32 },
  'back-m': { picture: ArrowLeft },
  'arrow-left-m': { picture: ChevronLeft },
  'arrow-right-m': { picture: ChevronRight },
  'close-m': { picture: X },
  'plus-m': { picture: Plus },
  expand: { picture: Maximize2 },
  repeat_thin_m: { picture: RefreshCw },
  'single-data-source': { picture: Focus },
  'collection-data-source': { picture: Package },
  'multiscan-data-source': { picture: pocket },
  'scan-m': { picture: Focus },
  'search-m': { picture: Search },
  'instruction-all-pages': { picture: LayoutGrid, size: 40 },
  'arrow-up-down': { picture: ChevronsUpDown },
} satisfies Record<string, IconDefinition>
