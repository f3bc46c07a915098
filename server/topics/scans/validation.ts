import { badInput } from '../../graphql/errors'

const maxNameLength = 200
/** Nine digits, which is also the limit in the app. */
export const maxScanNumber = 999_999_999

export function validateName(name: string): string {
  if (name.length > maxNameLength) throw badInput('The name is too long')
  return name.trim()
}

export function validateNumber(number: number): number {
  if (number < 0 || number > maxScanNumber) throw badInput('A scan has a number of up to nine digits')
  return number
}
