import { AppImage, Icon, openSheet } from '../../../design-system'
import { getText, type Translate, useText } from '../../../l10n'
import { Guide, type GuidePage } from './guide'
import blurred from './media/blurred.webp'
import dark from './media/dark.webp'
import faceDown from './media/face-down.webp'
import goodPhoto from './media/good.webp'
import overlapping from './media/overlapping.webp'
import patterned from './media/patterned.webp'
import slanted from './media/slanted.webp'
import styles from './pockets-guide.module.css'

interface PhotoRule extends GuidePage {
  /** A photo that breaks the rule. */
  readonly badPhoto: string
}

/** Shows in six steps how to photograph a pile for a pocket. Resolves when the sheet has closed. */
export async function showHowPocketsScanSheet(): Promise<void> {
  await openSheet((close) => <PocketsScanGuide onDone={close} />, {
    label: getText()('Pockets scanning tips'),
    background: 'black',
    isFullHeight: true,
  })
}

function PocketsScanGuide({ onDone }: { onDone: () => void }) {
  const t = useText()
  const rules = photoRules(t)
  return (
    <Guide
      mode="multiscan"
      title={t('Pockets scanning tips')}
      subtitle={t('~1 minute')}
      pages={rules}
      lastAction={t('Done')}
      onDone={onDone}
    >
      {(current) => (
        <div className={styles.examples}>
          <div className={styles.example}>
            {/* All photos are loaded on the first page, so the next pages show theirs immediately. */}
            {rules.map(({ badPhoto }) => (
              <AppImage
                key={badPhoto}
                src={badPhoto}
                alt=""
                fit="cover"
                className={styles.photo}
                hidden={badPhoto !== current.badPhoto}
              />
            ))}
            <Icon name="bad_badge" className={styles.badge} />
          </div>
          <div className={styles.example}>
            <AppImage src={goodPhoto} alt="" fit="cover" className={styles.photo} />
            <Icon name="good_badge" className={styles.badge} />
          </div>
        </div>
      )}
    </Guide>
  )
}

function photoRules(t: Translate): readonly PhotoRule[] {
  return [
    {
      badPhoto: overlapping,
      title: t('1. No Overlapping'),
      text: t(
        'Spread your parts in a single layer, making sure they don’t overlap. 150 to 250 pieces is\u00a0the ideal amount for one scan.',
      ),
    },
    {
      badPhoto: faceDown,
      title: t('2. Features Facing Up'),
      text: t(
        'Ensure all key distinct features of each part are facing up so the app can recognize them accurately.',
      ),
    },
    {
      badPhoto: patterned,
      title: t('3. Clean Background'),
      text: t(
        'Use a clean, bright background that’s large enough. Two sheets of printer paper (8.5"\u00a0×\u00a011") work great!',
      ),
    },
    {
      badPhoto: dark,
      title: t('4. Good Lighting'),
      text: t(
        'Make sure the lighting is bright and even. Distinguishing between similar parts isn’t easy, and good lighting makes a difference.',
      ),
    },
    {
      badPhoto: slanted,
      title: t('5. Proper Angle'),
      text: t(
        'Take the photo directly from above. Get as\u00a0close as possible so the parts fill most of\u00a0the frame.',
      ),
    },
    {
      badPhoto: blurred,
      title: t('6. Steady Shot'),
      text: t(
        'Hold your phone steady while taking the photo to avoid blur. The sharper the image, the better the scanning accuracy!',
      ),
    },
  ]
}
