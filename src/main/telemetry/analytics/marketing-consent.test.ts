/*
 * Checks how a marketing choice is read, ordered against other choices, and kept when storage
 * fails. Most tests use an in-memory style test store; the last one writes real files in a
 * temporary folder. Throughout, a denial must hold from the moment it is recorded, stored or not.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createTestStorage, keychain } from '../../account/client.testing.ts'
import { createKeyValueStores } from '../../storage/key-value-store.ts'
import { SealedKeyValueStore } from '../../storage/sealed-key-value-store.ts'
import {
  consentRevision,
  readMarketingConsent,
  recordMarketingConsent,
  saveMarketingConsents,
} from './marketing-consent.ts'

const KEY = 'jarn_marketing_consent'

// Only a missing entry means the user was never asked. A bare 'granted' has no `value` field, so
// it reads as denied.
it.each([
  [undefined, 'granted'],
  [{ value: 'granted' }, 'granted'],
  [{ value: 'denied' }, 'denied'],
  [{ value: 'yes' }, 'denied'],
  ['granted', 'denied'],
])('reads the stored choice %j as %s', async (stored, consent) => {
  const storage = createTestStorage()
  await storage.set(KEY, stored)
  expect(await readMarketingConsent(storage)).toBe(consent)
})

it('does not let an earlier grant undo a denial', async () => {
  const storage = createTestStorage()
  const revision = consentRevision(storage)
  // Not awaited, but it raises the revision from 0 to 1 at once. The grant below still carries 0
  // and is dropped.
  const denied = recordMarketingConsent(storage, 'denied')
  await recordMarketingConsent(storage, 'granted', revision)
  expect(await readMarketingConsent(storage)).toBe('denied')
  await denied
  await recordMarketingConsent(storage, 'granted', consentRevision(storage))
  expect(await readMarketingConsent(storage)).toBe('granted')
  expect(await storage.get(KEY)).toEqual({ value: 'granted', at: expect.stringMatching(/Z$/) })
})

it('holds a denial until it is stored', async () => {
  vi.useFakeTimers()
  const storage = createTestStorage()
  // Each write fails, so the retry timer keeps trying on fake time. The store stays empty, which
  // alone would read as granted; the unsaved denial overrides that.
  const set = vi.spyOn(storage, 'set').mockRejectedValue(new Error('EIO'))
  await recordMarketingConsent(storage, 'denied')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(set.mock.calls.length).toBeGreaterThan(1)
  expect(await readMarketingConsent(storage)).toBe('denied')
  expect(await storage.has(KEY)).toBe(false)
  set.mockRestore()
  // Read in the same tick, because a relaunch exits at once.
  saveMarketingConsents()
  // Works without waiting because `writeNow` calls `set` before its first pause.
  expect(await storage.get(KEY)).toMatchObject({ value: 'denied' })
  expect(await readMarketingConsent(storage)).toBe('denied')
  vi.useRealTimers()
})

it('retries at exit a denial that could not be written', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const root = mkdtempSync(join(tmpdir(), 'consent-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const folder = join(root, 'data')
  const storage = new SealedKeyValueStore({
    store: createKeyValueStores(folder).open('choices'),
    secrets: keychain,
  })
  expect(await readMarketingConsent(storage)).toBe('granted')
  // A file where the folder belongs makes the write fail. Once it is removed, the save at exit can
  // create the folder.
  writeFileSync(folder, 'a file in the way')
  await recordMarketingConsent(storage, 'denied')
  rmSync(folder)
  saveMarketingConsents()
  expect(readFileSync(join(folder, 'choices.json'), 'utf8')).toContain('"value":"denied"')
})
