import type { ReactNode } from 'react'
import { useNavigator } from '../../core/navigation/navigator'
import { openScanner } from '../../core/navigation/open-scanner'
import { useStateOf } from '../../core/use-state-of'
import { Appear, AppImage, Pressable, PrimaryButton } from '../../design-system'
import { useText } from '../../l10n'
import { PocketBag } from '../pockets'
import styles from './stack-page.module.css'
import type { WorkshopPageProps } from './workshop-page'

/** The three newest pockets, with buttons to add one and to see all. */
export function PocketsStack({ workshop, userParts }: WorkshopPageProps) {
  const t = useText()
  const navigator = useNavigator()
  const { items } = useStateOf(userParts, ({ data }) => data.multiscan)
  const showAll = () => {
    workshop.collectionTapped('pockets_collection_tapped')
    void navigator.push('/scansFeed', {})
  }
  const craft = () => {
    workshop.scanTapped('multiscan')
    openScanner(navigator, { mode: 'multiscan', source: 'pockets_workshop' })
  }
  return (
    <Stack
      name={t('My pockets')}
      kind="pockets"
      pictures={items.slice(0, 3).map(({ imageUrl, number }) => (
        <PocketBag key={imageUrl} photo={imageUrl} number={number} size={items.length === 1 ? 'm' : 's'} />
      ))}
      onTap={showAll}
    >
      <PrimaryButton size="s" icon="multiscan-data-source" onClick={craft}>
        {t('Craft pocket')}
      </PrimaryButton>
      <PrimaryButton size="s" tone="pale" icon="expand-solid" iconAtEnd onClick={showAll}>
        {t('Explore')}
      </PrimaryButton>
    </Stack>
  )
}

/** The three newest sets, with buttons to add one and to see ideas. */
export function SetsStack({ workshop, userParts }: WorkshopPageProps) {
  const t = useText()
  const navigator = useNavigator()
  const { items } = useStateOf(userParts, ({ data }) => data.collection)
  const showAll = () => {
    workshop.collectionTapped('sets_collection_tapped')
    void navigator.push('/collection_sets', {})
  }
  const add = () => {
    workshop.addSetsTapped()
    void navigator.push('/ideasSearch', { setsOnly: true })
  }
  const explore = () => {
    workshop.ideasTapped('collection', 'page')
    navigator.selectTab('ideas')
  }
  return (
    <Stack
      name={t('My sets')}
      kind="sets"
      pictures={items.slice(0, 3).map(({ imageUrl }) => (
        <span key={imageUrl} className={styles.set}>
          <AppImage src={imageUrl} alt="" />
        </span>
      ))}
      onTap={showAll}
    >
      <PrimaryButton size="s" icon="collection-data-source" onClick={add}>
        {t('Add set')}
      </PrimaryButton>
      <PrimaryButton size="s" tone="pale" icon="expand-solid" iconAtEnd onClick={explore}>
        {t('Explore')}
      </PrimaryButton>
    </Stack>
  )
}

interface StackProps {
  name: string
  kind: 'sets' | 'pockets'
  /** One to three images, the newest first. */
  pictures: readonly ReactNode[]
  onTap: () => void
  /** Buttons below the stack. */
  children: ReactNode
}

function Stack({ name, kind, pictures, onTap, children }: StackProps) {
  return (
    <Appear className={styles.middle}>
      <Pressable
        className={styles.stack}
        aria-label={name}
        data-kind={kind}
        data-count={pictures.length}
        onClick={onTap}
      >
        {pictures.map((picture, index) => (
          <span key={index} className={styles.item}>
            {picture}
          </span>
        ))}
      </Pressable>
      <div className={styles.actions}>{children}</div>
    </Appear>
  )
}
