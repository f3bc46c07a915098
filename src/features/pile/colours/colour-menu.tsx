import { useState } from 'react'
import type { LoadedBloc } from '../../../core/loaded-bloc'
import { isUnknown } from '../../../core/models/part-shape'
import type { Brick } from '../../../core/models/brick'
import { Chip, CropFan, Loaded, Loader, openSheet, Tabs } from '../../../design-system'
import { catalogueName, getText, useText } from '../../../l10n'
import { partTitle } from '../../catalogue'
import type { ColorSchemeEntry } from '../../pockets'
import type { ColourChoice } from '../bricks/bricks-page-bloc'
import styles from './colour-menu.module.css'

interface ColourMenuProps {
  photo: string
  /** The bricks that get the selected colour. */
  bricks: readonly Brick[]
  colours: LoadedBloc<readonly ColorSchemeEntry[]>
  onChoose: (choice: ColourChoice) => void
}

export function openColourMenu(
  photo: string,
  bricks: readonly Brick[],
  colours: ColourMenuProps['colours'],
): Promise<ColourChoice | undefined> {
  void colours.retry()
  return openSheet<ColourChoice>(
    (close) => <ColourMenu photo={photo} bricks={bricks} colours={colours} onChoose={close} />,
    { label: getText()('Choose color'), background: 'grey' },
  )
}

function ColourMenu({ photo, bricks, colours, onChoose }: ColourMenuProps) {
  const t = useText()
  const [first] = bricks
  const isSingle = bricks.length === 1
  const [transparency, setTransparency] = useState<'opaque' | 'transparent'>(
    isSingle && first?.isTransparent ? 'transparent' : 'opaque',
  )
  return (
    <div className={styles.menu}>
      <header className={styles.header}>
        <CropFan photo={photo} bricks={bricks} />
        <div>
          <p className={styles.number}>
            {isSingle && first ? !isUnknown(first) && first.partNum : t('Selected')}
          </p>
          <h2 className={styles.name}>
            {isSingle && first ? partTitle(first, t) : t('bricksCount', { count: bricks.length })}
          </h2>
        </div>
      </header>
      <Tabs
        variant="pill"
        label={t('Transparency')}
        tabs={[
          { name: 'opaque', title: t('Opaque') },
          { name: 'transparent', title: t('Transparent') },
        ]}
        chosen={transparency}
        onChoose={setTransparency}
      />
      <div className={styles.colours}>
        <Loaded of={colours} placeholder={<Loader />}>
          {(entries) =>
            entries.map(({ name, color }, index) => (
              <Chip
                key={name}
                colour={color}
                className={
                  transparency === 'transparent' ? `${styles.colour} ${styles.transparent}` : styles.colour
                }
                data-testid={`pmColorMenuItem_${index}`}
                onClick={() => onChoose({ name, isTransparent: transparency === 'transparent' })}
              >
                {catalogueName(t, name)}
              </Chip>
            ))
          }
        </Loaded>
      </div>
    </div>
  )
}
