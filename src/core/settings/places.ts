import { sitePageAddress } from './app-config'

/** Settings of the build. */
const {
  VITE_STORE_URL: store,
  VITE_DISCORD_URL: discord,
  VITE_INSTAGRAM_URL: instagram,
  VITE_SERVER: server = '',
} = import.meta.env as Partial<Record<string, string>>

/** Where else the app is at home. Until the build knows an address, a page of our own site stands in for it. */
const places = {
  store: { address: store, ownPage: 'survey' },
  discord: { address: discord, ownPage: 'community' },
  instagram: { address: instagram, ownPage: 'community' },
}

export type Place = keyof typeof places

export function addressOf(
  place: Place,
  config: Parameters<typeof sitePageAddress>[0] = { server },
): { readonly url: string; readonly isOurs: boolean } {
  const { address, ownPage } = places[place]
  return { url: address || sitePageAddress(config, ownPage), isOurs: !address }
}
