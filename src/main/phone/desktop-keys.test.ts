/*
 * Runs the desktop key store against a real folder through several launches, to show when the
 * stored secret key is reused, left alone or sealed.
 */
import { expect, test } from 'vitest'
import { tempFolder } from '../../../tests/temp-folder.testing.ts'
import { keychain } from '../account/client.testing.ts'
import { createKeyValueStores } from '../storage/key-value-store.ts'
import { createDesktopKeys } from './desktop-keys.ts'
import { base64 } from './peer-seal.ts'

/** Starts Jarn again on the same files, and returns its public key. */
function createLaunch(folder: string) {
  // Each call builds a new store and key reader, so no pair held in memory carries over and only
  // the files link two launches.
  return (secrets = keychain) => {
    const store = createKeyValueStores(folder).open('phones')
    return { store, publicKey: base64(createDesktopKeys({ store, secrets })().publicKey) }
  }
}

test('keeps the key for the next launch, and through a launch with a locked keychain', () => {
  const launch = createLaunch(tempFolder())
  const first = launch()
  // With the keychain locked, the stored key can't be read and the new pair is not written, so the
  // first key survives.
  const locked = launch({ ...keychain, available: () => false })
  expect(locked.publicKey).not.toBe(first.publicKey)
  expect(launch().publicKey).toBe(first.publicKey)
})

test('seals a key that was stored unsealed', () => {
  const launch = createLaunch(tempFolder())
  const { store } = launch()
  const secretKey = keychain.unseal(Buffer.from(String(store.get('secret')), 'base64'))
  store.set('secret', `plain:${secretKey}`)
  const next = launch()
  expect(next.publicKey).toBe(launch().publicKey)
  expect(JSON.stringify(next.store.get('secret'))).not.toContain(secretKey)
})
