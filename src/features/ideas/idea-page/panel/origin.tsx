import type { IdeaSummary, IdeaSet } from '../../../../core/models/idea'
import { AppImage, Icon, showToast } from '../../../../design-system'
import { useText } from '../../../../l10n'
import type { IdeaPageBloc } from '../idea-page-bloc'
import styles from './origin.module.css'
import { SetCountStepper } from './set-count-stepper'

/** Who has designed the idea, or which set it comes from. */
export function Origin({ page, idea: { author, set, parent } }: { page: IdeaPageBloc; idea: IdeaSummary }) {
  const t = useText()
  if (author)
    return (
      <div className={styles.origin}>
        <AppImage
          src={author.isAnonymous ? author.avatarUrl : author.pictureUrl || author.avatarUrl}
          alt=""
          width={34}
          height={34}
          fit="cover"
          className={styles.portrait}
        />
        <span className={styles.words}>
          <span className={styles.faint}>{t('by')}</span> @{author.username}
        </span>
      </div>
    )
  if (set) return <OwnedSet page={page} set={set} />
  if (!parent) return null
  return (
    <div className={styles.origin}>
      <MakerMark />
      <span className={styles.words}>
        <span className={styles.faint}>{t('Set')}</span> {parent.name}
      </span>
    </div>
  )
}

function OwnedSet({ page, set: { number, userCount } }: { page: IdeaPageBloc; set: IdeaSet }) {
  const t = useText()
  const change = async (count: number) => {
    if (count > userCount) page.report.purchasedTapped(userCount)
    if (!(await page.setCountChanged(count))) showToast(t('Something went wrong'))
  }
  return (
    <div className={styles.origin}>
      <MakerMark />
      <span className={styles.words}>
        {userCount ? (
          <>
            #{number}
            <span className={styles.faint}>{t(': in my sets')}</span>
          </>
        ) : (
          <>
            <span className={styles.faint}>{t('Set')}</span> #{number}
          </>
        )}
      </span>
      <SetCountStepper count={userCount} onChange={(count) => void change(count)} />
    </div>
  )
}

function MakerMark() {
  return (
    <span className={styles.maker}>
      <Icon name="maker" />
    </span>
  )
}
