import { badInput } from '../../graphql/errors'

const longestName = 200

export function checkName(name: string): string {
  if (name.length > longestName) throw badInput('The name is too long')
  return name.trim()
}

export function checkNumber(number: number): number {
  if (number < 0) throw badInput('A scan can not have a negative number')
  return number
}
