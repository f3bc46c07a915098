import { useRef, useState } from 'react'
import type { IdeaSummary } from '../../../../core/models/idea'
import { AppImage, smoothScrollTo } from '../../../../design-system'
import styles from './gallery.module.css'

interface GalleryProps {
  idea: IdeaSummary
  /** Small image that the previous page has shown, visible until the large one has loaded. */
  previewUrl: string | undefined
}

/** The idea's images, which the user can swipe through. */
export function Gallery({ idea: { name, imageUrls }, previewUrl }: GalleryProps) {
  const [shownIndex, setShownIndex] = useState(0)
  const pictures = useRef<HTMLUListElement>(null)

  const show = (index: number) => {
    smoothScrollTo(pictures.current, { left: index * pictures.current!.clientWidth })
  }

  return (
    <div className={styles.gallery}>
      <ul
        ref={pictures}
        className={styles.pictures}
        onScroll={({ currentTarget: { scrollLeft, clientWidth } }) =>
          setShownIndex(Math.round(scrollLeft / clientWidth))
        }
      >
        {imageUrls.map((url, index) => (
          <li
            key={index}
            style={
              index === 0 && previewUrl
                ? { backgroundImage: `url(${JSON.stringify(previewUrl)})` }
                : undefined
            }
          >
            <AppImage src={url} alt={index === 0 ? name : `${name}, ${index + 1}`} />
          </li>
        ))}
      </ul>
      {imageUrls.length > 1 && (
        <div className={styles.dots}>
          {imageUrls.map((url, index) => (
            <button
              key={url}
              type="button"
              aria-label={`${index + 1} / ${imageUrls.length}`}
              aria-current={index === shownIndex}
              onClick={() => show(index)}
            />
          ))}
        </div>
      )}
    </div>
  )
}
