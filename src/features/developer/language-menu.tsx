import { useRef, useState } from 'react'
import type { SettingsBloc } from '../../core/settings/settings-bloc'
import { useStateOf } from '../../core/use-state-of'
import { Icon } from '../../design-system'
import { languageNames, supportedLanguageCodes } from '../../l10n'
import styles from './language-menu.module.css'

/** A menu above all pages, so that testers can see each page in any language. It can be dragged. */
export default function LanguageMenu({ settings }: { settings: SettingsBloc }) {
  const locale = useStateOf(settings, (state) => state.locale)
  const [{ x, y }, setPosition] = useState({ x: 16, y: 120 })
  /** Where the finger holds the menu while dragging it, relative to the menu's position. */
  const grip = useRef({ x: 0, y: 0 })
  return (
    <div
      className={styles.menu}
      style={{ translate: `${x}px ${y}px` }}
      data-testid="floatingLanguageMenu"
      onPointerDown={({ clientX, clientY }) => void (grip.current = { x: clientX - x, y: clientY - y })}
      onPointerMove={({ buttons, clientX, clientY }) => {
        if (buttons) setPosition({ x: clientX - grip.current.x, y: clientY - grip.current.y })
      }}
    >
      <p className={styles.head}>
        Lang
        <Icon name="arrow-up-down" size={16} />
      </p>
      {supportedLanguageCodes.map((code) => (
        <button
          key={code}
          type="button"
          lang={code}
          aria-pressed={code === locale}
          onClick={() => void settings.changeLocale(code)}
        >
          {languageNames[code]}
        </button>
      ))}
    </div>
  )
}
