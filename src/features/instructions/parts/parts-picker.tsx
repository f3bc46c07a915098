import type { CatalogPart } from '../../../core/models/catalog-part'
import { useStateOf } from '../../../core/use-state-of'
import { AppImage, IconButton, openSheet } from '../../../design-system'
import { getText, useText } from '../../../l10n'
import { PartGroups } from '../../ideas'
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
  /** The bricks that the user has taken for a part, by page. */
  const takenFor = ({ partNumber }: CatalogPart) =>
    progress?.pages.flatMap(({ parts }) => parts[partNumber] ?? []) ?? []
  const pickedFor = (part: CatalogPart) => takenFor(part).flatMap(({ picked }) => picked)
  const replacementsFor = (part: CatalogPart) => takenFor(part).flatMap(({ replaced }) => replaced)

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
          isDone={(part) => pickedFor(part).length >= part.quantity}
          onTap={isFromPockets ? (part) => void pocketPicker.pickPart(part, pickedFor(part)) : undefined}
        />
      </div>
      {missing.length > 0 && (
        <section className={styles.missing}>
          <h2>{t('Missing')}</h2>
          <p>{t(missingHint)}</p>
          <div className={styles.groups}>
            <PartGroups
              parts={missing}
              amountOf={amountOf}
              isDone={(part) => replacementsFor(part).length >= part.quantity}
            />
          </div>
        </section>
      )}
    </>
  )
}

const amountOf = ({ quantity }: CatalogPart) => `×${quantity}`
