import type { ReactNode } from 'react'
import {
  AppImage,
  Cell,
  type IconName,
  Mascot,
  MessageBlock,
  openActionMenu,
} from '../../../../../design-system'
import type { Section } from '../../section'
import styles from '../../showcase.module.css'

interface Menu {
  readonly name: string
  readonly header?: ReactNode
  readonly isDark?: boolean
  readonly actions: readonly { label: string; icon?: IconName; isLoading?: boolean; isRed?: boolean }[]
}

const duckPicture = (side: number) => (
  <AppImage
    src="/pictures/ideas/duck.webp"
    alt=""
    fit="cover"
    width={side}
    height={side}
    className={side > 100 ? styles.soft : styles.round}
  />
)
const accessMessage = (
  <MessageBlock
    title="Acces to your scans of bricks"
    text={
      'This helps improve the technology of\u00a0bricks recognition. Stavlin learns to identify more bricks in\u00a0different conditions thanks to user scans.'
    }
  />
)
const accessActions = [{ label: 'Sure, give access' }, { label: 'Not this time' }]
const signOutMessage = (
  <MessageBlock
    picture={<Mascot size={56} />}
    title="Sign out of your account?"
    text="(Image, title, body, light colorscheme, size M) It’s your choise decision, but we’ll miss you. Come back whe you realise it’s the right moment to build something awkward and beautifull at the same time."
  />
)
const signOutActions = [
  { label: 'profile_sign_out', isRed: true },
  { label: 'Label', icon: 'arrow-down-m' },
  { label: 'Label', icon: 'arrow-down-m' },
] as const

const menus: readonly Menu[] = [
  {
    name: 'example 1',
    actions: [
      { label: 'Rotate', icon: 'rotate-left-m' },
      { label: 'Make visible to only me', icon: 'hide-m' },
      { label: 'Delete', icon: 'delete-m' },
    ],
  },
  {
    name: 'example 2',
    header: <MessageBlock isSmall text="abcdefg" />,
    actions: [
      { label: 'Instagram Feed', icon: 'social-instagram' },
      { label: 'Instagram Stories', icon: 'social-instagram' },
      { label: 'Facebook Feed', icon: 'social-facebook' },
      { label: 'Facebook stories', icon: 'social-facebook' },
      { label: 'Save', icon: 'download-m', isLoading: true },
      { label: 'More', icon: 'menu-m' },
    ],
  },
  {
    name: 'example 3',
    header: (
      <MessageBlock
        picture={duckPicture(128)}
        title="Who is this guy?"
        text="You should know him by his works. Choose the right option in the list below. Good luck! "
      />
    ),
    actions: [{ label: 'Paul Klee' }, { label: 'Joan Miró' }, { label: 'Alexander Calder' }],
  },
  { name: 'example 4', header: accessMessage, actions: accessActions },
  {
    name: 'example 5',
    header: <MessageBlock picture={duckPicture(56)} title="Sign out of your account?" />,
    actions: [{ label: 'Sign out' }],
  },
  {
    name: 'example 6',
    header: <MessageBlock text="Are you sure? Photo will be deleted permanently" />,
    actions: [{ label: 'Delete photo', isRed: true }],
  },
  { name: 'dark theme', isDark: true, header: accessMessage, actions: accessActions },
  { name: 'actions + message block', header: signOutMessage, actions: signOutActions },
  {
    name: 'actions + message block, colorscheme dark',
    isDark: true,
    header: signOutMessage,
    actions: signOutActions,
  },
]

export const bottomMenus: Section = {
  title: 'StavlinBottomMenu',
  view: () => (
    <div className={styles.separated}>
      {menus.map((menu) => (
        <Cell key={menu.name} onClick={() => void openMenu(menu)}>
          {menu.name}
        </Cell>
      ))}
    </div>
  ),
}

function openMenu({ name, actions, ...options }: Menu) {
  return openActionMenu(
    (close) =>
      actions.map(({ label, icon, isLoading, isRed }, index) => (
        <Cell
          key={index}
          icon={icon}
          isLoading={isLoading}
          isCentred={!icon}
          tone={isRed ? 'red' : undefined}
          onClick={() => close()}
        >
          {label}
        </Cell>
      )),
    { label: name, ...options },
  )
}
