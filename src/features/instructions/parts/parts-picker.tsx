import type { CatalogPart } from '../../../core/models/catalog-part'
import { byCategoryGroup } from '../../../core/models/found-parts'
import { useStateOf } from '../../../core/use-state-of'
import { AppImage, Grid, IconButton, openSheet, PartCell } from '../../../design-system'
import { text, useText } from '../../../l10n'
import type { InstructionsBloc, InstructionsState } from '../instructions-bloc'
import { partsOfIdea } from '../page-parts'
import styles from './parts.module.css'

const missingHint =
  'Sometimes missing parts is not a big deal: they can be skipped or creatively replaced with something else!'

/** All parts of the idea, whatever page they are for. */
export function openPartsPicker(instructions: InstructionsBloc): Promise<void> {
  return openSheet((close) => <InstructionsPartsPicker instructions={instructions} onClose={close} />, {
    label: text()('Parts of a build'),
    isTall: true,
  })
}

interface InstructionsPartsPickerProps {
  instructions: InstructionsBloc
  onClose: () => void
}

function InstructionsPartsPicker({ instructions, onClose }: InstructionsPartsPickerProps) {
  const t = useText()
  const { found, missing } = useStateOf(instructions, partsOfIdea)
  const imageUrl = useStateOf(instructions, ({ idea }) => idea?.imageUrl)

  return (
    <>
      <header className={styles.header}>
        <h2>{t('Parts of a build')}</h2>
        <AppImage src={imageUrl} alt="" width={32} height={32} />
        <IconButton icon="close-m" label={t('Close')} className={styles.close} onClick={onClose} />
      </header>
      <PartGroups instructions={instructions} parts={found} kind="picked" />
      {missing.length > 0 && (
        <section className={styles.missing}>
          <h2>{t('Missing')}</h2>
          <p>{t(missingHint)}</p>
          <PartGroups instructions={instructions} parts={missing} kind="replaced" />
        </section>
      )}
    </>
  )
}

interface PartGroupsProps {
  instructions: InstructionsBloc
  parts: readonly CatalogPart[]
  /** What counts for a part: the piece itself, or one in its place. */
  kind: 'picked' | 'replaced'
}

function PartGroups({ instructions, parts, kind }: PartGroupsProps) {
  const t = useText()
  const progress = useStateOf(instructions, (state) => state.progress)
  return [...byCategoryGroup(parts)].map(([group, members]) => (
    <section key={group} className={styles.group}>
      <h3>{group || t('Without group')}</h3>
      <Grid columns={3} wideColumns={5} gap={16} rowGap={0}>
        {members.map((part) => (
          <PartCell
            key={part.partNumber}
            picture={part.imageUrl}
            size={part.size}
            number={part.partNumber}
            badge={`×${part.quantity}`}
            done={countTaken(progress, part.partNumber, kind) >= part.quantity}
          />
        ))}
      </Grid>
    </section>
  ))
}

/** On all pages together. */
function countTaken(
  progress: InstructionsState['progress'],
  partNumber: string,
  kind: 'picked' | 'replaced',
): number {
  const counts = progress?.pages.map(({ parts }) => parts[partNumber]?.[kind].length ?? 0) ?? []
  return counts.reduce((sum, count) => sum + count, 0)
}
