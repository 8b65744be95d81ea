/*
 * Runs one script through keeping and offering on a test machine, checking which asks bring it up
 * and how its verification is worded.
 */
import { expect, it } from 'vitest'
import { textHash } from '../../shared/memory/text-hash.ts'
import { testMachine } from './machine.testing.ts'
import { createSavedScripts } from './saved-scripts.ts'

it('offers a verified script with its source, and trusts it only on the version of the app where it ran', async () => {
  const memory = testMachine()
  const app = { version: '18' }
  const scripts = createSavedScripts({
    memory,
    deviceId: async () => 'mac',
    appVersion: async () => app.version,
  })
  const draft = {
    source: 'tell application "Safari" to activate',
    name: 'Raise',
    app: 'Safari',
    bundleId: 'com.apple.Safari',
  }
  await scripts.keep(draft)
  // The same source again raises the count to 2 without adding an item.
  await scripts.keep(draft)
  // This source looks like a secret, so `keep` drops it and the list below still has one entry.
  await scripts.keep({ ...draft, source: 'set password="hunter2"' })
  expect(await memory.texts()).toEqual(['Raise (Safari)'])
  const offer = (ask: string, front = 'Notes') => scripts.offer({ app: front, ask })
  expect(await offer('open safari')).toContain(
    `Raise for Safari; verified on this device 2 times:\n${draft.source}`,
  )
  expect(await offer('book safaris')).toBe('')
  expect(await offer('go on', 'Safari')).toContain(draft.source)
  // The item was verified on `mac@18`; the current token is now `mac@19`, so the wording changes.
  app.version = '19'
  expect(await offer('open safari')).toContain('unverified')
  expect(textHash('abc')).toBe('11f9f91ac18c8d')

  memory.setEnabled(false)
  expect(await offer('open safari')).toBe('')
})
