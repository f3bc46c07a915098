import { useEffect, useEffectEvent, useState } from 'react'
import { throwUnlessApiError } from '../../core/api/api'
import type { PickServices } from '../../core/services'
import type { SignInProvider } from '../../core/session/session'
import { sitePageUrl } from '../../core/settings/app-config'
import { useStateOf } from '../../core/use-state-of'
import {
  AppImage,
  Mascot,
  openSheet,
  openWebSheet,
  ProviderButton,
  showToast,
  Switch,
  useReplay,
} from '../../design-system'
import { type Text, getText, useText } from '../../l10n'
import { GetNewestPhotos } from './operations.generated'
import styles from './sign-in-sheet.module.css'

export type SignInServices = PickServices<'api' | 'analytics' | 'auth' | 'config' | 'events' | 'status'>

/** Lets anonymous users sign in to keep their data. The sheet closes by itself after signing in. */
export async function openSignIn(services: SignInServices): Promise<void> {
  await openSheet((close) => <SignIn services={services} onDone={close} />, {
    label: getText()('Sign in'),
    testId: 'signInSheet',
  })
}

const providers: readonly {
  readonly name: SignInProvider
  readonly title: Text
  readonly icon: 'social-facebook' | 'social-google'
  readonly colour: string
  /** Name of the provider in analytics. */
  readonly type: string
}[] = [
  {
    name: 'facebook',
    title: 'Sign in with Facebook',
    icon: 'social-facebook',
    colour: '#3d7cf8',
    type: 'FB',
  },
  { name: 'google', title: 'Sign in with Google', icon: 'social-google', colour: '#ff531d', type: 'google' },
]

function SignIn({ services, onDone }: { services: SignInServices; onDone: () => void }) {
  const t = useText()
  const { auth, analytics, events, status: appStatus } = services
  const status = useStateOf(auth, ({ signInStatus }) => signInStatus)
  const [chosen, setChosen] = useState<SignInProvider>()
  const [isOldEnough, setOldEnough] = useState(false)
  const [reminderCount, setReminderCount] = useState(0)
  const isReminded = reminderCount > 0 && !isOldEnough
  const consentRef = useReplay<HTMLLabelElement>('shake', reminderCount)

  const closeSheet = useEffectEvent(onDone)
  useEffect(() => events.on('AccountChanged', () => closeSheet()), [events])

  return (
    <div className={styles.sheet}>
      <NewestPhotos services={services} />
      <h2 className={styles.title}>{t('Sign in to save your account')}</h2>
      <p className={styles.text}>
        {t('So far only this device opens your account. Sign in to keep access to it later.')}
      </p>
      <label ref={consentRef} className={styles.consent} data-reminded={isReminded || undefined}>
        <Switch on={isOldEnough} onChange={setOldEnough} className={styles.switch} />
        {t('I am over 13 years old')}
      </label>
      {providers.map(({ name, title, icon, colour, type }) => (
        <ProviderButton
          key={name}
          icon={icon}
          colour={colour}
          isLoading={status === 'loading' && chosen === name}
          className={styles.provider}
          onClick={() => {
            if (!isOldEnough) {
              consentRef.current?.querySelector('input')?.focus()
              return setReminderCount(reminderCount + 1)
            }
            // Without a network, the provider's window would stay empty.
            if (appStatus.state.connection === 'error') return showToast(t('No Internet. Reconnecting…'))
            analytics.logAnalyticsEvent('login_type_chosen', { type })
            setChosen(name)
            void auth.signInRequested(name)
          }}
        >
          {t(title)}
        </ProviderButton>
      ))}
      <LegalLine services={services} />
    </div>
  )
}

/** The user's newest photos, as a reminder of what could be lost without an account. Decorative. */
function NewestPhotos({ services: { api } }: { services: SignInServices }) {
  const [photos, setPhotos] = useState<readonly string[]>([])
  useEffect(() => {
    void api
      .request(GetNewestPhotos, {})
      .then(({ user }) => setPhotos(user?.rbr_crafts?.edges.flatMap((post) => urlOf(post)) ?? []))
      // Without photos, only the mascot is shown.
      .catch(throwUnlessApiError)
  }, [api])
  return (
    <div className={styles.newestPhotos} data-alone={photos.length === 0 || undefined} aria-hidden>
      {photos.map((photo) => (
        <AppImage key={photo} src={photo} alt="" fit="cover" className={styles.photo} />
      ))}
      <Mascot size={64} idleClip="wink" className={styles.mascot} />
    </div>
  )
}

type Post = { readonly media: { readonly image_preview: { readonly url: string | null } | null } } | null
const urlOf = (post: Post) => post?.media.image_preview?.url ?? []

function LegalLine({ services: { config } }: { services: SignInServices }) {
  const t = useText()
  const open = (title: string, page: string) => void openWebSheet({ title, url: sitePageUrl(config, page) })
  return (
    <p className={styles.legal}>
      {t('By creating an account, you affirm that you are over 13 years old and agree to our ')}
      <button type="button" onClick={() => open(t('License agreement'), 'eula')}>
        {t('license agreement')}
      </button>
      {t(' and ')}
      <button type="button" onClick={() => open(t('Privacy Policy'), 'privacy-policy')}>
        {t('Privacy policy')}
      </button>
      {t('.')}
    </p>
  )
}
