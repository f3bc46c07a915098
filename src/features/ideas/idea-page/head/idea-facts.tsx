import type { RefObject } from 'react'
import type { IdeaSummary } from '../../../../core/models/idea'
import { partsMatchPercent } from '../../../../core/models/parts-match'
import { useStateOf } from '../../../../core/use-state-of'
import { Icon, Pressable } from '../../../../design-system'
import { useText } from '../../../../l10n'
import { MatchBars } from '../../match-bars'
import styles from './idea-facts.module.css'
import type { IdeaPageBloc } from '../idea-page-bloc'

interface IdeaFactsProps {
  page: IdeaPageBloc
  idea: IdeaSummary
  titleRef: RefObject<HTMLHeadingElement | null>
  onStart: () => void
}

/** Name of an idea, how many of its parts the user has, and the button that opens its instructions. */
export function IdeaFacts({ page, idea, titleRef, onStart }: IdeaFactsProps) {
  const t = useText()
  const { source, status } = useStateOf(page.parts)
  const isLoaded = useStateOf(page, (state) => state.status === 'success')
  const hasPages = useStateOf(page, ({ instructionPageCount }) => instructionPageCount > 0)
  const isCompared = status === 'success' && source !== null

  return (
    <section className={styles.facts}>
      <h1 ref={titleRef} className={styles.name} data-testid="ideaScreenTitle">
        {idea.name}
      </h1>
      <p className={styles.match}>
        <span className={styles.picture} aria-hidden>
          <MatchBars idea={idea} isGrey={!isCompared} />
        </span>
        <MatchText idea={idea} status={status} />
      </p>
      {isLoaded && !hasPages ? (
        <p className={styles.instructions}>
          <Icon name="instruction_few_pages" colour="var(--ink-faint)" />
          <span className={styles.none}>{t('This idea has no instructions yet')}</span>
        </p>
      ) : (
        <Pressable
          className={styles.instructions}
          aria-disabled={!isLoaded}
          onClick={() => isLoaded && onStart()}
        >
          <Icon name="instruction_few_pages" colour="var(--ink-faint)" />
          {t('Instruction')}
          <Icon name="arrow-right-m" size={16} className={styles.arrow} />
        </Pressable>
      )}
    </section>
  )
}

function MatchText({ idea, status }: { idea: IdeaSummary; status: string }) {
  const t = useText()
  const { partCount, userPartCount } = idea
  if (status === 'loading' || status === 'initial')
    return <span className={styles.faint}>{t('Matching')}</span>
  if (status === 'success' && userPartCount)
    return (
      <span className={styles.faint}>
        <span className={styles.count}>
          {userPartCount}/{partCount}
        </span>
        {' · '}
        {t('matchPercent', { percent: partsMatchPercent(partCount, userPartCount) })}
      </span>
    )
  return <span>{t('partsCount', { count: partCount })}</span>
}
