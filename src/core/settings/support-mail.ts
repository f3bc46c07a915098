import type { PickServices } from '../services'
import { getText } from '../../l10n'
import { describeDevice } from '../../platform/device'
import { openOutside } from '../../platform/open-outside'

export type SupportServices = PickServices<'auth' | 'config' | 'remoteConfig' | 'settings'>

/**
 * Opens the operator's contact page if there is one. Otherwise opens the user's mail app with the details
 * that support needs; if the operator has set no address, the user has to enter one.
 */
export async function openSupportMail(services: SupportServices): Promise<boolean> {
  const { contactUrl } = services.remoteConfig
  if (contactUrl.startsWith('https:')) return openOutside(contactUrl)
  return openOutside(
    supportMail(
      services,
      getText()('Please keep the lines below: they help us to help you'),
      await describeDevice(),
      Date.now(),
    ),
  )
}

function supportMail(
  { auth, config, remoteConfig, settings }: SupportServices,
  leadIn: string,
  device: { readonly system: string; readonly model: string },
  now: number,
): string {
  const { version, buildNumber } = config
  const body = [
    // Space for the user's message.
    ...Array.from({ length: 6 }, () => ''),
    leadIn,
    '—',
    'Technical Info for Stavlin Support Team:',
    `• Stavlin ${version} (${buildNumber}) ${settings.state.locale.toUpperCase()}`,
    `• ${device.system}`,
    `• ${device.model}`,
    '• Device: ',
    `• User: ${auth.state.userId}`,
    '',
  ].join('\n')
  const subject = `Hello (#${now})`
  const address = remoteConfig.contactUrl.replace(/^mailto:/, '')
  const to = address && encodeURIComponent(`Stavlin Team <${address}>`)
  return `mailto:${to}?subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`
}
