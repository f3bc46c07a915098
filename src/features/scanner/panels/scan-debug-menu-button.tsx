import { Cell, HiddenTapArea, MessageBlock, openActionMenu } from '../../../design-system'
import { pickImage } from '../../../platform/pick-image'
import type { SampleImage, ScanImageSource } from '../camera/scan-images'
import styles from './scan-debug-menu-button.module.css'

interface ScanDebugMenuButtonProps {
  onImageChosen: (source: ScanImageSource) => void
}

const title = 'Select scanner image for debug purposes'

const samples: readonly { label: string; testId: string; kind: SampleImage }[] = [
  { label: 'Demo image', testId: 'scanTestImageDefault', kind: 'demoImage' },
  { label: 'Large image', testId: 'scanTestImageLarge', kind: 'largeImage' },
  { label: 'Medium image', testId: 'scanTestImageMedium', kind: 'mediumImage' },
  { label: 'Small image', testId: 'scanTestImageSmall', kind: 'smallImage' },
  { label: 'Pom image', testId: 'scanTestImagePom', kind: 'afolImage' },
  { label: 'Pom Small image', testId: 'scanTestImagePomSmall', kind: 'afolSmImage' },
]

/**
 * An invisible button for testers. Five taps open a menu of sample photos to scan instead of the camera's
 * picture.
 */
export function ScanDebugMenuButton({ onImageChosen }: ScanDebugMenuButtonProps) {
  const chooseImage = async () => {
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
    <HiddenTapArea
      requiredTaps={5}
      className={styles.area}
      testId="scanTestMenuBtn"
      onUnlock={() => void chooseImage()}
    />
  )
}
