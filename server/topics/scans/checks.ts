import { badInput } from '../../graphql/errors'

const longestName = 200
/** As many digits as the app takes. */
export const mostNumber = 999_999_999

export function checkName(name: string): string {
  if (name.length > longestName) throw badInput('The name is too long')
  return name.trim()
}

export function checkNumber(number: number): number {
  if (number < 0 || number > mostNumber) throw badInput('A scan has a number of up to nine digits')
  return number
}
