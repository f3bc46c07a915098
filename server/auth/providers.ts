import * as oauth from 'oauth4webapi'
import * as v from 'valibot'
import { readConfigOrThrow } from '../config'
import type { Services } from '../services'
import { providerNames, type Identity, type ProviderConfig, type ProviderName } from './identity'
import { localProvider } from './local-provider'

const userInfoSchema = v.object({
  sub: v.optional(v.string()),
  id: v.optional(v.string()),
  email: v.optional(v.string(), ''),
  /** Only sent by `localProvider`: the provider whose button the person has tapped at the first sign-in. */
  local_provider: v.optional(v.picklist(providerNames)),
})

const scopes: Record<ProviderName, string> = {
  google: 'openid email',
  facebook: 'email public_profile',
}

/**
 * Signs in with an external account, using OAuth. Providers without settings are replaced by `localProvider`.
 */
export class Provider {
  readonly #config: ProviderConfig
  readonly #authorizationServer: oauth.AuthorizationServer
  readonly #client: oauth.Client
  readonly #redirectUrl: string

  constructor(
    services: Services,
    readonly name: ProviderName,
    origin: string,
  ) {
    // Throws if the settings are invalid. Using the local provider instead would lead users to wrong
    // accounts.
    const { [name]: config } = readConfigOrThrow(services.settings, 'sign-in') ?? {}
    this.#config = config ?? localProvider(services, name, origin)
    this.#authorizationServer = {
      issuer: new URL(this.#config.authorize).origin,
      authorization_endpoint: this.#config.authorize,
      token_endpoint: this.#config.token,
    }
    this.#client = { client_id: this.#config.client_id }
    this.#redirectUrl = `${origin}/auth/${name}/callback`
  }

  /** Returns the address of the provider's consent page. */
  async authorizationUrl(state: string, verifier: string): Promise<string> {
    const url = new URL(this.#config.authorize)
    const parameters = {
      client_id: this.#client.client_id,
      redirect_uri: this.#redirectUrl,
      response_type: 'code',
      scope: scopes[this.name],
      state,
      code_challenge: await oauth.calculatePKCECodeChallenge(verifier),
      code_challenge_method: 'S256',
    }
    for (const [name, value] of Object.entries(parameters)) url.searchParams.set(name, value)
    return url.href
  }

  /**
   * Returns the person who has signed in at the provider. Throws if the provider doesn't confirm the sign-in.
   */
  async identify(callbackUrl: URL, state: string, verifier: string): Promise<Identity> {
    const { client_secret, token, user, fetch: fetchFromProvider = fetch } = this.#config
    // Only the local provider has its own `fetch`, which calls it directly.
    const isLocalProvider = fetchFromProvider !== fetch
    const options = {
      [oauth.customFetch]: (url: string, request: object) => fetchFromProvider(url, request),
      // HTTP is allowed if the request stays on this machine.
      [oauth.allowInsecureRequests]: isLocalProvider || isLocalhost(token),
      signal: AbortSignal.timeout(10_000),
    }
    const parameters = oauth.validateAuthResponse(this.#authorizationServer, this.#client, callbackUrl, state)
    const tokenResponse = await oauth.authorizationCodeGrantRequest(
      this.#authorizationServer,
      this.#client,
      oauth.ClientSecretPost(client_secret),
      parameters,
      this.#redirectUrl,
      verifier,
      options,
    )
    const { access_token } = await oauth.processAuthorizationCodeResponse(
      this.#authorizationServer,
      this.#client,
      tokenResponse,
    )
    const response = await oauth.protectedResourceRequest(
      access_token,
      'GET',
      new URL(user),
      undefined,
      undefined,
      options,
    )
    const userInfo = v.parse(userInfoSchema, await response.json())
    const subject = userInfo.sub ?? userInfo.id
    if (!response.ok || !subject) throw new Error(`${this.name} returned no user id`)
    // An external provider must not decide for which provider it speaks.
    const provider = (isLocalProvider && userInfo.local_provider) || this.name
    return { provider, subject, email: userInfo.email }
  }
}

function isLocalhost(address: string): boolean {
  return ['127.0.0.1', '[::1]', 'localhost'].includes(new URL(address).hostname)
}
