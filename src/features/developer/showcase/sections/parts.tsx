import { useMemo, useState } from 'react'
import {
  CropFan,
  Grid,
  PartCell,
  BrickHighlight,
  PartTile,
  PhotoCrop,
  PickMark,
  ScanFrame,
  squareCrop,
  Zoomable,
} from '../../../../design-system'
import { pile } from '../pile'
import type { Section } from '../section'
import styles from '../showcase.module.css'

const picture = (part: string, colour: string) => `/pictures/parts/${part}/${colour}.webp`
const highlightVariants = ['map', 'scan', 'edit', 'outline'] as const

const fanParts = pile.boxes.slice(7, 10).map((box, index) => ({
  partId: String(index),
  crop: squareCrop(box, pile.width, pile.height, 10),
}))

export const parts: Section = {
  title: 'Parts and scans',
  view: function Parts() {
    const [chosen, setChosen] = useState(1)
    const [highlightedIndex, setHighlightedIndex] = useState(9)
    const [zoom, setZoom] = useState(1)
    const chosenBoxes = useMemo(
      () => pile.boxes.slice(highlightedIndex, highlightedIndex + 1),
      [highlightedIndex],
    )
    const tile = (index: number) => ({ chosen: chosen === index, onTap: () => setChosen(index) })
    return (
      <div className={styles.stack}>
        <div className={styles.strip}>
          <PartTile name="1 × 2 × 2" picture={picture('3004', 'medium-azure')} caption="×6" {...tile(0)} />
          <PartTile name="2 × 4" picture={picture('3001', 'red')} caption="×10" {...tile(1)} />
          <PartTile name="1 × 2" picture={picture('3004', 'white')} caption="×2" missing {...tile(2)} />
          <PartTile name="2 × 4" picture={picture('3001', 'yellow')} caption="4/4" done {...tile(3)} />
          <PartTile name="2 × 4" picture={picture('3001', 'red')} caption="×3" picking {...tile(4)} />
        </div>
        <Grid columns={3} wideColumns={5}>
          <PartCell
            picture={picture('3001', 'red')}
            size="2 × 4"
            number="3001"
            badge="12/12"
            onTap={() => {}}
          />
          <PartCell
            picture={picture('3004', 'medium-azure')}
            size="1 × 2"
            number="3004"
            badge="×2"
            mark="current"
            onTap={() => {}}
          />
          <PartCell
            picture={picture('3004', 'white')}
            size="1 × 2 × 2 with a long name"
            number="3004"
            done
            mark="near"
            onTap={() => {}}
          />
        </Grid>
        <Grid columns={3} gap={12}>
          {pile.boxes.slice(1, 7).map((box) => (
            <div key={box.left} className={styles.crop}>
              <PhotoCrop photo={pile.photo} crop={squareCrop(box, pile.width, pile.height, 10)} />
            </div>
          ))}
        </Grid>
        <div className={styles.row}>
          <CropFan photo={pile.photo} bricks={fanParts} />
          <PickMark isPicked={highlightedIndex === 9} isOnLight />
          <PickMark isPicked={highlightedIndex !== 9} tone="green" isOnLight />
        </div>
        <Grid columns={2} gap={8}>
          {highlightVariants.map((variant) => (
            <button
              key={variant}
              type="button"
              className={styles.scan}
              onClick={() => setHighlightedIndex((highlightedIndex + 7) % pile.boxes.length)}
            >
              <img src={pile.photo} alt={variant} />
              <BrickHighlight
                variant={variant}
                boxes={pile.boxes}
                chosen={variant === 'map' ? undefined : chosenBoxes}
              />
            </button>
          ))}
        </Grid>
        <div className={styles.scan}>
          <Zoomable onZoom={setZoom}>
            <img src={pile.photo} alt="" />
            <BrickHighlight variant="map" boxes={pile.boxes} zoom={zoom} />
          </Zoomable>
        </div>
        <ScanFrame className={styles.frame}>
          <img src={pile.photo} alt="" />
        </ScanFrame>
      </div>
    )
  },
}
