import { useState, type ReactNode } from 'react'
import { useBackHandler } from '../../../core/navigation/use-back-handler'
import type { PickServices } from '../../../core/services'
import { textPreference } from '../../../core/storage/preferences'
import { useStateOf } from '../../../core/use-state-of'
import { Icon, Mascot, openSheet, portraitUrlOf, Pressable, PrimaryButton } from '../../../design-system'
import { getText, useText } from '../../../l10n'
import type { UserProfileBloc } from '../profile-bloc'
import styles from './complete-profile-sheet.module.css'
import { NameField } from './name-field'
import { changePicture, PicturePicker } from './picture-picker'
import { useNameError } from './use-name-error'

const askedPreference = textPreference('profileCompletionAskedOf')

/**
 * Asks each user once for a username and a picture, right after signing in. Skips users who have already
 * chosen a username. Returns the unsubscribe function.
 */
export function offerProfileCompletion({
  auth,
  preferences,
  profile,
}: PickServices<'auth' | 'preferences' | 'profile'>): () => void {
  const offerIfDue = () => {
    const { user } = profile.state
    if (!user || user.isAnonymous || !user.isDefaultUser) return
    // Asks only right after signing in. Later, the browser may have deleted `askedPreference`, and the user
    // would be asked again.
    if (auth.state.signInStatus !== 'success' || preferences.get(askedPreference) === user.id) return
    preferences.set(askedPreference, user.id)
    void openCompleteProfile(profile)
  }
  offerIfDue()
  return profile.subscribe(offerIfDue)
}

async function openCompleteProfile(profile: UserProfileBloc): Promise<void> {
  profile.resetUsernameStatus()
  await openSheet((close) => <CompleteProfile profile={profile} onDone={close} />, {
    label: getText()('Edit profile'),
    isFullHeight: true,
    testId: 'completeProfileSheet',
  })
}

/** The mascot looks down at the input. On the page for the picture, it first celebrates the new username. */
const mascotAnimations = {
  name: { intro: [400, 'look_down'], loop: [5000, 'blink'] },
  picture: { intro: ['joy', 'look_down'], loop: [5000, 'blink'] },
} as const

interface CompleteProfileProps {
  profile: UserProfileBloc
  onDone: () => void
}

function CompleteProfile({ profile, onDone }: CompleteProfileProps) {
  const t = useText()
  const { user, isPictureUpdating } = useStateOf(profile)
  const nameError = useNameError(profile)
  const [page, setPage] = useState<'name' | 'picture'>('name')
  const [isConfirming, setConfirming] = useState(false)

  useBackHandler(page === 'picture', () => setPage('name'))

  if (!user) return null
  const confirmName = async () => {
    setConfirming(true)
    const isValid = await profile.confirmUsername()
    setConfirming(false)
    if (!isValid) return
    if (user.pictureUrl) onDone()
    else setPage('picture')
  }

  return (
    <div className={styles.sheet}>
      <Mascot size={64} animation={mascotAnimations[page]} className={styles.mascot} />
      <div className={styles.pages} data-page={page}>
        <Step
          title={t('Wonderful! Add your photo and name to complete your profile')}
          hint={nameError || t('Everyone can see it, so a made-up name is best')}
          isShown={page === 'name'}
        >
          <div className={styles.name}>
            <NameField
              isLarge
              name={user.username}
              hasError={nameError !== undefined}
              onChange={(name) => void profile.usernameTyped(name)}
            />
          </div>
        </Step>
        <Step
          title={t('Add photo')}
          hint={t('Something you’ve built makes the best picture')}
          isShown={page === 'picture'}
        >
          <div className={styles.picture}>
            <PicturePicker profile={profile} pictureUrl={portraitUrlOf(user)} className={styles.circle} />
            {/* A button of its own, because half of the camera lies outside the round picture. Screen readers
                only need the picture. */}
            <Pressable
              aria-hidden
              tabIndex={-1}
              className={styles.camera}
              onClick={() => void changePicture(profile)}
            >
              <Icon name="camera-m-maxi" />
            </Pressable>
          </div>
        </Step>
      </div>
      <div className={styles.actions}>
        <PrimaryButton size="m" tone="grey" onClick={() => onDone()}>
          {t('Later')}
        </PrimaryButton>
        {page === 'name' ? (
          <PrimaryButton
            key="next"
            size="m"
            isLoading={isConfirming}
            disabled={nameError !== undefined}
            onClick={() => void confirmName()}
          >
            {t('Next')}
          </PrimaryButton>
        ) : (
          <PrimaryButton key="done" size="m" isLoading={isPictureUpdating} onClick={() => onDone()}>
            {t('Done')}
          </PrimaryButton>
        )}
      </div>
    </div>
  )
}

interface StepProps {
  title: string
  hint: string
  isShown: boolean
  children: ReactNode
}

function Step({ title, hint, isShown, children }: StepProps) {
  return (
    <section className={styles.step} inert={!isShown}>
      <h2 className={styles.title}>{title}</h2>
      {children}
      <output className={styles.hint}>{hint}</output>
    </section>
  )
}
