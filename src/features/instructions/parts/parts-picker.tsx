import type { CatalogPart } from '../../../core/models/catalog-part'
import { useStateOf } from '../../../core/use-state-of'
import { AppImage, IconButton, openSheet } from '../../../design-system'
import { getText, useText } from '../../../l10n'
import { PartGroups } from '../../ideas'
import type { InstructionsState } from '../instructions-bloc'
import { partsOfIdea } from '../page-parts'
import type { InstructionPartsProps } from './parts-strip'
import styles from './parts.module.css'

const missingHint =
  'Sometimes missing parts is not a big deal: they can be skipped or creatively replaced with something else!'

/** Opens a sheet with the parts of all pages. */
export function openPartsPicker(parts: InstructionPartsProps): Promise<void> {
  return openSheet((close) => <InstructionsPartsPicker {...parts} onClose={close} />, {
    label: getText()('Parts of a build'),
    isFullHeight: true,
  })
}

interface InstructionsPartsPickerProps extends InstructionPartsProps {
  onClose: () => void
}

function InstructionsPartsPicker({ instructions, pocketPicker, onClose }: InstructionsPartsPickerProps) {
  const t = useText()
  const { found, missing } = useStateOf(instructions, partsOfIdea)
  const imageUrl = useStateOf(instructions, ({ idea }) => idea?.imageUrl)
  const progress = useStateOf(instructions, (state) => state.progress)
  const isFromPockets = useStateOf(instructions, ({ partsSource }) => partsSource === 'multiscan')
  const pick = (part: CatalogPart) =>
    void pocketPicker.pickPart(part, countTaken(progress, part.partNumber, 'picked'))
  const isDone = (kind: TakenKind) => (part: CatalogPart) =>
    countTaken(progress, part.partNumber, kind) >= part.quantity

  return (
    <>
      <header className={styles.header}>
        <h2>{t('Parts of a build')}</h2>
        <AppImage src={imageUrl} alt="" width={32} height={32} />
        <IconButton icon="close-m" label={t('Close')} className={styles.close} onClick={onClose} />
      </header>
      <div className={styles.groups}>
        <PartGroups
          parts={found}
          amountOf={amountOf}
          isDone={isDone('picked')}
          onTap={isFromPockets ? pick : undefined}
        />
      </div>
      {missing.length > 0 && (
        <section className={styles.missing}>
          <h2>{t('Missing')}</h2>
          <p>{t(missingHint)}</p>
          <div className={styles.groups}>
            <PartGroups parts={missing} amountOf={amountOf} isDone={isDone('replaced')} />
          </div>
        </section>
      )}
    </>
  )
}

const amountOf = ({ quantity }: CatalogPart) => `×${quantity}`

/** `picked`: bricks of the part itself. `replaced`: bricks that the user has taken in its place. */
type TakenKind = 'picked' | 'replaced'

/** Returns how many bricks the user has taken for a part, on all pages together. */
function countTaken(progress: InstructionsState['progress'], partNumber: string, kind: TakenKind): number {
  const counts = progress?.pages.map(({ parts }) => parts[partNumber]?.[kind].length ?? 0) ?? []
  return counts.reduce((sum, count) => sum + count, 0)
}
