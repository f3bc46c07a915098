import { pbkdf2Sync } from 'node:crypto'
import { expect, it } from 'vitest'
import { verifyDeveloperAccessCode } from './access-code'

it('accepts only the access code of the build, and none if the build has no code', async () => {
  const salt = 'a1B2c3D4e5F6g7H8'
  const settings = {
    VITE_ACCESS_SALT: salt,
    VITE_ACCESS_DIGEST: pbkdf2Sync('größer', salt, 100, 64, 'sha256').toString('hex'),
  }
  expect(await verifyDeveloperAccessCode('größer', settings)).toBe(true)
  expect(await verifyDeveloperAccessCode('grösser', settings)).toBe(false)
  expect(await verifyDeveloperAccessCode('', { VITE_ACCESS_SALT: salt })).toBe(false)
  expect(await verifyDeveloperAccessCode('größer', {})).toBe(false)
})
