/** After an error with one of these codes, the app renews its token and repeats the request. */
type AuthErrorCode = 'FIREBASE_TOKEN_EXPIRED' | 'UNRECOGNIZED_USER_IDENTIFIER'

const messages: Record<AuthErrorCode, string> = {
  FIREBASE_TOKEN_EXPIRED: 'The token has expired',
  UNRECOGNIZED_USER_IDENTIFIER: 'The token belongs to no account',
}

export class AuthError extends Error {
  constructor(readonly code: AuthErrorCode) {
    super(messages[code])
  }
}
