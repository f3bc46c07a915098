import { Mascot, MessageBlock } from '../../../../../design-system'
import type { Section } from '../../section'
import styles from '../../showcase.module.css'

const title = 'Sign out of your account?'
const text =
  'It’s your choise decision, but we’ll miss you. Come back whe you realise it’s the right moment to build something awkward and beautifull at the same time.'
const picture = <Mascot size={56} />
const blocks = [
  { title, text, picture },
  { title, picture },
  { text, picture },
  { title, text },
  { title },
  { text },
]

export const messageBlocks: Section = {
  title: 'StavlinMessageBlock',
  background: 'grey',
  view: () => (
    <div className={styles.spaced}>
      {[false, true].flatMap((isSmall) =>
        blocks.map((block, index) => (
          <div key={`${isSmall} ${index}`} className={styles.white}>
            <MessageBlock {...block} isSmall={isSmall} />
          </div>
        )),
      )}
    </div>
  ),
}
