import type { IdeaSummary } from '../../../../core/models/idea'
import { partsMatchLevel } from '../../../../core/models/parts-match'
import { useStateOf } from '../../../../core/use-state-of'
import { PrimaryButton } from '../../../../design-system'
import { useText } from '../../../../l10n'
import type { Follows } from '../../../community'
import styles from './bottom-panel.module.css'
import type { IdeaPageBloc } from '../idea-page-bloc'
import { Origin } from './origin'

interface BottomPanelProps {
  page: IdeaPageBloc
  follows: Follows
  idea: IdeaSummary
  /** Omitted if the page was opened to change how many copies of a set the user owns. */
  onStart?: () => void
}

/** Sticky panel at the bottom, with the idea's designer or set, and the start button. */
export function BottomPanel({ page, follows, idea, onStart }: BottomPanelProps) {
  const t = useText()
  const { partCount, userPartCount } = idea
  const hasInstructions = useStateOf(page, ({ instructionPageCount }) => instructionPageCount > 0)
  return (
    <footer className={styles.panel}>
      <Origin page={page} follows={follows} idea={idea} />
      {onStart && hasInstructions && (
        <PrimaryButton
          wide
          icon="play-M-stroke-enlarged"
          tone={userPartCount === null || partsMatchLevel(partCount, userPartCount) > 0 ? 'orange' : 'grey'}
          className={styles.start}
          onClick={onStart}
        >
          {t('Start building')}
        </PrimaryButton>
      )}
    </footer>
  )
}
