import { X509Certificate } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createSecureContext } from 'node:tls'
import { expect, test } from 'vitest'
import { readOrCreateCertificate } from './certificate'

test('a certificate is reused, and keeps the first address of this machine after it has moved', () => {
  const folder = mkdtempSync(join(tmpdir(), 'certificate-test-'))
  const createFor = (...addresses: string[]) => {
    const certificate = readOrCreateCertificate(addresses, folder)
    createSecureContext(certificate)
    const parsed = new X509Certificate(certificate.cert)
    expect(addresses.filter((address) => !parsed.checkIP(address))).toEqual([])
    return certificate
  }
  const first = createFor('192.168.1.20')
  expect(createFor('192.168.1.20')).toEqual(first)
  const afterMove = createFor('172.17.0.1', '192.168.1.37')
  expect(afterMove.firstAddress).toBe('192.168.1.20')
  // The machine has its first address again: phones must not have to accept another certificate.
  expect(createFor('192.168.1.20')).toEqual(afterMove)
  expect(createFor().firstAddress).toBe('192.168.1.20')

  // The server replaces a certificate file that a full disk has truncated, and one that is corrupted.
  for (const content of [first.cert, `${first.cert.replace('\nM', '\nA')}\n\n${first.key}`]) {
    writeFileSync(join(folder, 'certificate.pem'), content)
    expect(createFor('192.168.1.37').firstAddress).toBe('192.168.1.37')
  }
  // Creates certificates of different sizes, because DER encodes short and long lengths differently.
  for (let count = 1; count < 12; count++)
    createFor(...Array.from({ length: count }, (_, index) => `10.0.${count}.${index}`))
  rmSync(folder, { recursive: true, force: true })
})
