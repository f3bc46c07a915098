export const providerNames = ['google', 'facebook'] as const
export type ProviderName = (typeof providerNames)[number]

/** A person whose identity a provider has confirmed. */
export interface Identity {
  readonly provider: ProviderName
  /** Id of the person at the provider. */
  readonly subject: string
  /** Empty if the provider doesn't share it. */
  readonly email: string
}

/** Addresses of a sign-in provider, and this server's credentials for it. */
export interface ProviderConfig {
  readonly authorize: string
  readonly token: string
  readonly user: string
  readonly client_id: string
  readonly client_secret: string
  /** Replaces the global `fetch` for the local provider, which needs no network. */
  readonly fetch?: typeof fetch
}

export function isProvider(name: string | undefined): name is ProviderName {
  return providerNames.some((providerName) => providerName === name)
}
