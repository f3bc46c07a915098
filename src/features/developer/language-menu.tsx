import { useState } from 'react'
import type { SettingsBloc } from '../../core/settings/settings-bloc'
import { useStateOf } from '../../core/use-state-of'
import { Icon } from '../../design-system'
import { languageNames, supportedLanguageCodes } from '../../l10n'
import styles from './language-menu.module.css'

/** A menu above all pages, so that testers can see each page in any language. It can be dragged. */
export default function LanguageMenu({ settings }: { settings: SettingsBloc }) {
  const locale = useStateOf(settings, (state) => state.locale)
  const [{ x, y }, setPosition] = useState({ x: 16, y: 120 })
  return (
    <div
      className={styles.menu}
      style={{ translate: `${x}px ${y}px` }}
      data-testid="floatingLanguageMenu"
      onPointerMove={({ buttons, movementX, movementY }) => {
        if (buttons) setPosition({ x: x + movementX, y: y + movementY })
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
