import type { ComponentType } from 'react'

export interface Section {
  /** Names the components that the section shows. */
  readonly title: string
  readonly background?: 'white' | 'grey'
  readonly view: ComponentType
}
