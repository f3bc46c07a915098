import type { Use } from '../services'
import { text } from '../../l10n'
import { describeDevice } from '../../platform/device'
import { openOutside } from '../../platform/open-outside'

/** A setting of the build. */
const { VITE_SUPPORT_MAIL: address = 'support@stavlin.example' } = import.meta.env as Partial<
  Record<string, string>
>

export type SupportServices = Use<'auth' | 'config' | 'settings'>

/** Opens the user's mail app with a message that already says what we would have to ask. */
export async function openSupportMail(services: SupportServices): Promise<boolean> {
  return openOutside(
    supportMail(
      services,
      text()('Please keep the lines below: they help us to help you'),
      await describeDevice(),
      Date.now(),
    ),
  )
}

function supportMail(
  { auth, config, settings }: SupportServices,
  leadIn: string,
  device: { readonly system: string; readonly model: string },
  now: number,
): string {
  const { version, buildNumber } = config
  const body = [
    // Room for the user's own words.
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
  const to = encodeURIComponent(`Stavlin Team <${address}>`)
  return `mailto:${to}?subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`
}
