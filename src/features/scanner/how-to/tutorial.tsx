import type { ScanMode } from '../../../core/models/scan-mode'
import { openSheet, Video } from '../../../design-system'
import { getText, type Translate, useText } from '../../../l10n'
import { Guide, type GuidePage } from './guide'
import asideMp4 from './media/aside.mp4'
import asideWebm from './media/aside.webm'
import asidePoster from './media/aside.webp'
import centreMp4 from './media/centre.mp4'
import centreWebm from './media/centre.webm'
import centrePoster from './media/centre.webp'
import spreadMp4 from './media/spread.mp4'
import spreadWebm from './media/spread.webm'
import spreadPoster from './media/spread.webp'
import styles from './tutorial.module.css'

interface TutorialPage extends GuidePage {
  /** The same video in several formats, the preferred one first. */
  readonly sources: readonly string[]
  readonly poster: string
  readonly durationSeconds: number
}

interface TutorialSheetProps {
  mode: ScanMode
  title: string
  subtitle: string
  pages: readonly TutorialPage[]
  onDone: () => void
}

/** Shows one short video per page. When a video ends, the next page opens. */
function TutorialSheet(props: TutorialSheetProps) {
  const t = useText()
  return (
    // The progress bar takes a second longer than the video, so it is never full before the video ends.
    <Guide
      {...props}
      pageDurationMs={({ durationSeconds }) => (durationSeconds + 1) * 1000}
      lastAction={t("Let's start!")}
    >
      {({ sources, poster, title }, showNext) => (
        <Video
          key={poster}
          sources={sources}
          ratio={5 / 6}
          poster={poster}
          label={title}
          className={styles.video}
          onEnd={showNext}
        />
      )}
    </Guide>
  )
}

/** Shows in three short videos how to photograph a pile. Resolves when the sheet has closed. */
export async function showHowToScanSheet(scheme: 'light' | 'dark'): Promise<void> {
  const t = getText()
  const title = t('Quick Play scanning tips')
  await openSheet(
    (close) => (
      <TutorialSheet
        mode="single"
        title={title}
        subtitle={t('~1 minute')}
        pages={scanningPages(t)}
        onDone={close}
      />
    ),
    {
      label: title,
      background: scheme === 'dark' ? 'black' : 'white',
      isFullHeight: true,
      testId: 'tutorialScreen',
    },
  )
}

function scanningPages(t: Translate): readonly TutorialPage[] {
  return [
    {
      sources: [spreadWebm, spreadMp4],
      poster: spreadPoster,
      durationSeconds: 8,
      title: t('Spread the bricks out'),
      text: t('Place the bricks in a single layer so Stavlin can see them all'),
    },
    {
      sources: [asideWebm, asideMp4],
      poster: asidePoster,
      durationSeconds: 6,
      title: t('Set large pieces aside'),
      text: t('You’ll get more build ideas if large pieces aren’t hiding the smaller ones.'),
    },
    {
      sources: [centreWebm, centreMp4],
      poster: centrePoster,
      durationSeconds: 7,
      title: t('Aim at the center'),
      text: t(
        'Keep all bricks in frame and point the camera at the center of the pile to reduce distortion.',
      ),
    },
  ]
}
