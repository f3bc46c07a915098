import { wait } from '../../../../../core/wait'
import { PullToRefresh } from '../../../../../design-system'
import type { Section } from '../../section'
import styles from '../../showcase.module.css'

const refresh = () => wait(2000)

export const pullToRefresh: Section = {
  title: 'StavlinPullToRefresh',
  view: () => (
    <div className={styles.window}>
      <PullToRefresh onRefresh={refresh}>
        <div className={styles.boxes}>
          {Array.from({ length: 40 }, (_, index) => (
            <div key={index} />
          ))}
        </div>
      </PullToRefresh>
    </div>
  ),
}
