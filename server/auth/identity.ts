const providerNames = ['google', 'facebook'] as const
export type ProviderName = (typeof providerNames)[number]

/** Whom a provider vouches for. */
export interface Identity {
  readonly provider: ProviderName
  /** The provider's own id of the person. */
  readonly subject: string
  /** Empty when the provider doesn't tell. */
  readonly email: string
}

/** Where a provider is reached, and as whom this server is known there. */
export interface ProviderConfig {
  readonly authorize: string
  readonly token: string
  readonly user: string
  readonly client_id: string
  readonly client_secret: string
  /** Answers in the place of the network. */
  readonly fetch?: typeof fetch
}

export function isProvider(name: string | undefined): name is ProviderName {
  return providerNames.some((providerName) => providerName === name)
}
