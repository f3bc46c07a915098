import { useRef } from 'react'
import { Cell, MessageBlock, openActionMenu } from '../../../design-system'
import { pickImage } from '../../../platform/pick-image'
import type { SampleImage, ScanImageSource } from '../camera/scan-images'
import styles from './scan-debug-menu-button.module.css'

interface ScanDebugMenuButtonProps {
  onImageChosen: (source: ScanImageSource) => void
}

const tapsToOpen = 5

const title = 'Select scanner image for debug purposes'

const samples: readonly { label: string; testId: string; kind: SampleImage }[] = [
  { label: 'Demo image', testId: 'scanTestImageDefault', kind: 'demoImage' },
  { label: 'Large image', testId: 'scanTestImageLarge', kind: 'largeImage' },
  { label: 'Medium image', testId: 'scanTestImageMedium', kind: 'mediumImage' },
  { label: 'Small image', testId: 'scanTestImageSmall', kind: 'smallImage' },
]

/** For testers, who know where to tap: scans a sample photo instead of what the camera sees. */
export function ScanDebugMenuButton({ onImageChosen }: ScanDebugMenuButtonProps) {
  const taps = useRef(0)

  const tapped = async () => {
    taps.current = (taps.current + 1) % tapsToOpen
    if (taps.current > 0) return
    const chosen = await openActionMenu<ScanImageSource>(
      (close) => (
        <>
          {samples.map(({ label, testId, kind }) => (
            <Cell key={kind} isCentred data-testid={testId} onClick={() => close({ kind })}>
              {label}
            </Cell>
          ))}
          <Cell
            isCentred
            data-testid="scanTestImageCustom"
            onClick={() =>
              void pickImage().then((file) => close(file ? { kind: 'customImage', file } : undefined))
            }
          >
            Select from library
          </Cell>
        </>
      ),
      { label: title, header: <MessageBlock text={title} isSmall />, isDark: true },
    )
    if (chosen) onImageChosen(chosen)
  }

  return (
    <button
      type="button"
      tabIndex={-1}
      aria-hidden
      className={styles.area}
      data-testid="scanTestMenuBtn"
      onClick={() => void tapped()}
    />
  )
}
