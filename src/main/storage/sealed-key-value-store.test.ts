/*
 * Checks that secrets reach the disk only sealed and that none is lost while the keychain is
 * locked. A real store in a temporary folder works with a fake keychain whose lock the tests flip.
 * Launching again on the same folder acts as a restart: what was on disk remains, what was held in
 * memory is gone.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

const session = { access_token: 'secret-token' }
/** A fake keychain that seals by inverting the bits and can be locked. */
const keychain = {
  locked: false,
  available: () => !keychain.locked,
  seal: (text: string) => Buffer.from(text).map((byte) => byte ^ 0xff),
  unseal: (sealed: Uint8Array) => Buffer.from(sealed.map((byte) => byte ^ 0xff)).toString(),
}

let folder: string
const onDisk = () => JSON.parse(readFileSync(join(folder, 'jarn-desktop.json'), 'utf8'))

async function launch(sessionScope?: string) {
  // The held secrets and the warn-once flag live at module level, so only a fresh import after
  // this reset starts without them.
  vi.resetModules()
  const { createKeyValueStores } = await import('./key-value-store.ts')
  const { SealedKeyValueStore } = await import('./sealed-key-value-store.ts')
  const store = createKeyValueStores(folder).open('jarn-desktop')
  const open = (scope?: string) => new SealedKeyValueStore({ store, secrets: keychain, sessionScope: scope })
  return { store, open, storage: open(sessionScope) }
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'jarn-sealed-'))
  keychain.locked = false
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

it('seals secrets, and keeps those of other backends apart', async () => {
  const { open, storage } = await launch()
  await storage.set('jarn_oauth_session', session)
  await storage.set('characterId', 'fox')
  const scoped = open(' dev.ref/1 ')
  // The scope loses its spaces, dot and slash, so ' dev.ref/1 ' becomes the suffix devref1.
  expect(scoped.resolveKey('jarn_oauth_session')).toBe('jarn_oauth_session_devref1')
  expect(await scoped.get('jarn_oauth_session')).toBeUndefined()
  await scoped.set('jarn_oauth_session', { access_token: 'other' })
  expect(await scoped.get('characterId')).toBe('fox')

  // Only secrets get the suffix, so characterId is a single entry that both scopes share.
  expect(Object.keys(onDisk())).toEqual(['jarn_oauth_session', 'characterId', 'jarn_oauth_session_devref1'])
  expect(JSON.stringify(onDisk())).not.toContain('token')
  expect(await (await launch()).storage.get('jarn_oauth_session')).toEqual(session)
})

it('distinguishes an unreadable session from a missing one', async () => {
  await (await launch()).storage.set('jarn_oauth_session', session)
  keychain.locked = true
  const { storage } = await launch()
  expect(await storage.get('jarn_oauth_session')).toBeUndefined()
  // A locked keychain makes get return undefined for both keys; has looks only for an entry and so
  // tells them apart.
  expect([await storage.has('jarn_oauth_session'), await storage.has('jarn_oauth_pkce')]).toEqual([
    true,
    false,
  ])
  // The same instance succeeds after unlocking, because a failed unseal neither deletes nor
  // remembers anything.
  keychain.locked = false
  expect(await storage.get('jarn_oauth_session')).toEqual(session)
})

it('holds a secret in memory only when it can not be sealed', async () => {
  const { storage, open } = await launch()
  await storage.set('jarn_oauth_session', { access_token: 'old' })
  keychain.locked = true
  await storage.set('jarn_oauth_session', session)
  // The older sealed session must go too, or the next start would bring it back in place of the
  // newer one.
  expect(onDisk()).toEqual({})
  // A second instance finds the session because the map is shared by the whole module.
  expect(await open().get('jarn_oauth_session')).toEqual(session)
  await storage.set('jarn_oauth_pkce', 'verifier')
  expect(console.warn).toHaveBeenCalledTimes(1)
  await storage.remove('jarn_oauth_pkce')
  expect(await storage.has('jarn_oauth_pkce')).toBe(false)
  expect(await (await launch()).storage.has('jarn_oauth_session')).toBe(false)
})

it.each([
  { locked: false, left: ['jarn_oauth_session'] },
  { locked: true, left: [] },
])('removes an unencrypted session from the disk (keychain locked: $locked)', async ({ locked, left }) => {
  const { storage, store } = await launch()
  // Writing to the inner store directly leaves a plain object on disk. Its not being a string is
  // what makes the next get seal it or move it to memory.
  store.set('jarn_oauth_session', session)
  keychain.locked = locked
  expect(await storage.get('jarn_oauth_session')).toEqual(session)
  expect(Object.keys(onDisk())).toEqual(left)
  expect(JSON.stringify(onDisk())).not.toContain('token')
  expect(await storage.get('jarn_oauth_session')).toEqual(session)
})
