import { X509Certificate } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createSecureContext } from 'node:tls'
import { expect, test } from 'vitest'
import { readOrCreateCertificate } from './certificate'

test('a certificate is kept, and with it where phones know this machine, wherever it moves', () => {
  const folder = mkdtempSync(join(tmpdir(), 'certificate-test-'))
  const certify = (...addresses: string[]) => {
    const made = readOrCreateCertificate(addresses, folder)
    createSecureContext(made)
    const named = new X509Certificate(made.cert)
    expect(addresses.filter((address) => !named.checkIP(address))).toEqual([])
    return made
  }
  const first = certify('192.168.1.20')
  expect(certify('192.168.1.20')).toEqual(first)
  const moved = certify('172.17.0.1', '192.168.1.37')
  expect(moved.firstAddress).toBe('192.168.1.20')
  // Back at the first address, phones must not have to accept another certificate.
  expect(certify('192.168.1.20')).toEqual(moved)
  expect(certify().firstAddress).toBe('192.168.1.20')

  // A truncated file, as after a full disk, and a corrupted one.
  for (const part of [first.cert, `${first.cert.replace('\nM', '\nA')}\n\n${first.key}`]) {
    writeFileSync(join(folder, 'certificate.pem'), part)
    expect(certify('192.168.1.37').firstAddress).toBe('192.168.1.37')
  }
  // The length encoding has to work for certificates of any size.
  for (let more = 1; more < 12; more++)
    certify(...Array.from({ length: more }, (_, index) => `10.0.${more}.${index}`))
  rmSync(folder, { recursive: true, force: true })
})
