import type { ComponentType } from 'react'

export interface Section {
  /** The component families it shows. */
  readonly title: string
  readonly background?: 'white' | 'grey'
  readonly view: ComponentType
}
