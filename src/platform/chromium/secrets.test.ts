/*
 * Checks that sealed text survives a new `createSecrets` on the same key file, and that a changed
 * byte, another key or unavailable storage makes unsealing throw.
 */
import { mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { createSecrets } from './secrets.ts'

it('encrypts with a key file that only this user can read', () => {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-secrets-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const keyFile = join(folder, 'key')
  const sealed = createSecrets(keyFile, true).seal('“é”')
  expect(createSecrets(keyFile, true).unseal(sealed)).toBe('“é”')
  // Each seal draws a new IV, so equal texts give different bytes.
  expect(createSecrets(keyFile, true).seal('“é”')).not.toEqual(sealed)
  expect(statSync(keyFile).mode & 0o777).toBe(0o600)

  // One place in each part: the 12-byte IV, the encrypted text after it, and the tag at the end.
  for (const place of [0, 14, sealed.length - 1]) {
    const changed = Uint8Array.from(sealed)
    changed[place]! ^= 1
    expect(() => createSecrets(keyFile, true).unseal(changed)).toThrow()
  }
  expect(() => createSecrets(join(folder, 'another key'), true).unseal(sealed)).toThrow()
  expect(() => createSecrets(keyFile, false).unseal(sealed)).toThrow('not available')
})
