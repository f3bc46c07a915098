import type { ReactNode } from 'react'
import type { UserProfile } from '../../../core/models/user-profile'
import { useNavigator } from '../../../core/navigation/navigator'
import { useStateOf } from '../../../core/use-state-of'
import {
  ErrorState,
  Flag,
  Icon,
  Loader,
  Pressable,
  TextButton,
  TopBar,
  tryWithToast,
} from '../../../design-system'
import { countryName, useLanguage, useText } from '../../../l10n'
import type { UserProfileBloc } from '../profile-bloc'
import { openCountrySheet } from './country-sheet'
import type { EditProfileBloc } from './edit-profile-bloc'
import styles from './edit-profile-page.module.css'
import { NameField } from './name-field'
import { changePicture, PicturePicker } from './picture-picker'
import { useNameError } from './use-name-error'

export function EditProfilePage({ edit: { profile } }: { edit: EditProfileBloc }) {
  const t = useText()
  const navigator = useNavigator()
  const { user, status } = useStateOf(profile)
  return (
    <div data-testid="profileEditScreen">
      <TopBar title={t('Edit profile')} onBack={() => navigator.pop()} backTestId="editProfileBackButton" />
      {user ? (
        <Fields key={user.id} profile={profile} user={user} />
      ) : status === 'error' ? (
        <ErrorState onRetry={() => void profile.retry()} />
      ) : (
        <Loader placement="page" />
      )}
    </div>
  )
}

function Fields({ profile, user }: { profile: UserProfileBloc; user: UserProfile }) {
  const t = useText()
  const language = useLanguage()
  const isChecking = useStateOf(profile, ({ usernameStatus }) => usernameStatus === 'checking')
  const nameError = useNameError(profile)
  const { pictureUrl, countryCode } = user

  const changeCountry = async () => {
    const code = await openCountrySheet(countryCode)
    if (code) await tryWithToast(profile.updateCountry(code))
  }

  return (
    <>
      <div className={styles.portrait}>
        <PicturePicker profile={profile} pictureUrl={pictureUrl} avatarUrl={user.avatarUrl} />
        <TextButton onClick={() => void changePicture(profile)}>
          {pictureUrl ? t('Change photo') : t('Add photo')}
        </TextButton>
      </div>
      <div className={styles.fields}>
        <Field
          title={t('Username')}
          indicator={isChecking && <Loader size="s" />}
          hint={nameError || t('Everyone can see it, so a made-up name is best')}
        >
          <NameField
            name={user.username}
            hasError={nameError !== undefined}
            onChange={(name) => void profile.usernameTyped(name)}
          />
        </Field>
        <Pressable className={styles.country} onClick={() => void changeCountry()}>
          <Field title={t('Country')}>
            <span className={styles.value}>
              {countryCode && <Flag code={countryCode} size={18} />}
              {countryCode ? countryName(countryCode, language) : t('Choose a country')}
              <Icon name="arrow-right-m" colour="var(--icon)" className={styles.arrow} />
            </span>
          </Field>
        </Pressable>
      </div>
    </>
  )
}

interface FieldProps {
  title: string
  indicator?: ReactNode
  hint?: string
  children: ReactNode
}

function Field({ title, indicator, hint, children }: FieldProps) {
  return (
    <div>
      <div className={styles.field}>
        <span className={styles.title}>
          {title} {indicator}
        </span>
        {children}
      </div>
      {hint && <output className={styles.hint}>{hint}</output>}
    </div>
  )
}
