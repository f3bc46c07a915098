import { useState } from 'react'
import {
  ActionMenu,
  AppImage,
  Cell,
  ConfirmDialog,
  Dialog,
  MessageBlock,
  openActionMenu,
  openConfirmDialog,
  openDialog,
  openSheet,
  PrimaryButton,
} from '../../../../design-system'
import { useText, type Translate } from '../../../../l10n'
import type { Section } from '../section'
import styles from '../showcase.module.css'

/**
 * The buttons at the top open the overlays, with their animations. Below the buttons, some overlays are
 * always visible.
 */
export const overlays: Section = {
  title: 'Sheets, menus, dialogs',
  view: function Overlays() {
    const t = useText()
    const [answer, setAnswer] = useState('–')
    const showResult = (result: string | boolean | undefined) => setAnswer(String(result))
    return (
      <div className={styles.stack}>
        <div className={styles.list}>
          <Cell hasArrow onClick={async () => showResult(await openSizes(t))}>
            Sheet
          </Cell>
          <Cell hasArrow onClick={async () => showResult(await openParts(t))}>
            Tall sheet with a list
          </Cell>
          <Cell hasArrow onClick={async () => showResult(await openShare(t))}>
            Action menu
          </Cell>
          <Cell hasArrow onClick={async () => showResult(await openSignOut(t, true))}>
            Action menu with a message, dark
          </Cell>
          <Cell hasArrow onClick={async () => showResult(await openConfirmDialog(deletePocket(t)))}>
            Dialog
          </Cell>
          <Cell hasArrow onClick={async () => showResult(await openConfirmDialog(discardResults(t)))}>
            Dialog, dark
          </Cell>
          <Cell hasArrow onClick={async () => showResult(await openDirections())}>
            Dialog with three answers
          </Cell>
        </div>
        <p className="label-12" data-testid="answer">
          → {answer}
        </p>
        <div className={`${styles.backdrop} ${styles.onPhoto}`} inert aria-hidden>
          <ActionMenu onClose={() => {}}>
            <ShareActions t={t} onChosen={() => {}} />
          </ActionMenu>
        </div>
        <div className={styles.backdrop} inert aria-hidden>
          <ConfirmDialog {...deletePocket(t)} onResult={() => {}} />
          <ConfirmDialog {...discardResults(t)} onResult={() => {}} />
          <Dialog
            title={t('All your data will be deleted permanently. Are you sure?')}
            text={t(
              "Your photos of creations and likes, profile with your username and other saved items will be lost. It won't be possible to restore this data.",
            )}
            picture={<AppImage src="/pictures/ideas/duck.webp" alt="" width={56} height={56} />}
          >
            <Cell isCentred tone="red">
              {t('Yes, delete my account')}
            </Cell>
            <Cell isCentred>{t('No, let’s keep it')}</Cell>
          </Dialog>
        </div>
      </div>
    )
  },
}

const deletePocket = (t: Translate) => ({
  title: `${t('Delete pocket')}?`,
  text: t('All the parts will be lost'),
  confirmLabel: t('Delete pocket'),
  isDestructive: true,
  isInRow: true,
})

const discardResults = (t: Translate) => ({
  title: t('Discard results?'),
  text: t('If you go back now you will lose the results of current scan'),
  confirmLabel: t('Discard'),
  cancelLabel: t('Keep'),
  isDestructive: true,
  isDark: true,
})

function openSizes(t: Translate) {
  const sizes = [t('Any size'), t('Small'), t('Medium'), t('Large')]
  return openSheet<string>(
    (close) => (
      <div className={styles.sheet}>
        <h2 className="medium-23">{t('Size')}</h2>
        <div className={styles.card}>
          {sizes.map((size) => (
            <Cell key={size} onClick={() => close(size)}>
              {size}
            </Cell>
          ))}
        </div>
      </div>
    ),
    { label: t('Size'), background: 'grey' },
  )
}

function openParts(t: Translate) {
  return openSheet<string>(
    (close) => (
      <div className={styles.sheet}>
        <h2 className="medium-23">{t('Parts')}</h2>
        <div className={styles.list}>
          {Array.from({ length: 40 }, (_, index) => (
            <Cell key={index} value={`×${index + 1}`} onClick={() => close(`${index + 1}`)}>
              {t('Bricks')} 2 × {index + 1}
            </Cell>
          ))}
        </div>
        <PrimaryButton wide onClick={() => close()}>
          {t('Done')}
        </PrimaryButton>
      </div>
    ),
    { label: t('Parts'), isFullHeight: true },
  )
}

function ShareActions({ t, onChosen }: { t: Translate; onChosen: (name: string) => void }) {
  return (
    <>
      <Cell
        icon={<AppImage src="/pictures/ideas/van.webp" alt="" width={24} height={24} />}
        onClick={() => onChosen('idea')}
      >
        {t('Idea')}
      </Cell>
      <Cell icon="link-m" onClick={() => onChosen('link')}>
        {t('Copy link')}
      </Cell>
      <Cell icon="download-m" isLoading>
        {t('Save')}
      </Cell>
      <Cell icon="report_m" onClick={() => onChosen('report')}>
        {t('Report')}
      </Cell>
    </>
  )
}

function openShare(t: Translate) {
  return openActionMenu<string>((close) => <ShareActions t={t} onChosen={close} />, { label: t('Idea') })
}

function openSignOut(t: Translate, isDark: boolean) {
  return openActionMenu<string>(
    (close) => (
      <Cell isCentred tone="red" onClick={() => close('out')}>
        {t('Sign out')}
      </Cell>
    ),
    {
      label: t('Sign out'),
      isDark,
      header: (
        <MessageBlock
          title={t('Sign out of your account?')}
          text={t('So far only this device opens your account. Sign in to keep access to it later.')}
        />
      ),
    },
  )
}

function openDirections() {
  return openDialog<string>((close) => (
    <Dialog title="Where are you going next?" text="Here are the options">
      {['Left', 'Right', 'Forward'].map((direction) => (
        <Cell key={direction} isCentred onClick={() => close(direction)}>
          {direction}
        </Cell>
      ))}
    </Dialog>
  ))
}
