/*
 * Checks which sites and apps count as hidden, with three places stored through the real privacy
 * gate.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { configurePrivacyGate, setPrivacyGate } from '../../../storage/privacy-gate.ts'
import { isPrivateFront, isSensitiveApp, sensitiveScreen } from './sensitive-screen.ts'

/**
 * A temporary folder keeps the test's places apart from real settings.
 */
const folder = mkdtempSync(join(tmpdir(), 'jarn-hidden-'))
beforeAll(() => {
  configurePrivacyGate({ folder, notice: () => {} })
  setPrivacyGate({ hiddenPlaces: ['fjordbank.example', 'ing.example', 'Ledger'] })
})
afterAll(() => rmSync(folder, { recursive: true }))

// With an address, only the host decides, so a title or path that names the bank hides nothing.
// Without one, a browser's title does: "Fjord Bank" matches with its space removed, while the
// short "ing" must be a whole word, which "Baking" doesn't contain.
it.each([
  [{ app: 'Safari', url: 'https://online.fjordbank.example/accounts' }, true],
  [{ app: 'Safari', url: 'fjordbank.example' }, true],
  [{ app: 'Safari', window: 'Fjordbank', url: 'https://news.example/fjordbank' }, false],
  [{ app: 'Safari', url: 'https://notfjordbank.example' }, false],
  // The address of a window behind is unknown.
  [{ app: 'Safari', window: 'Your accounts - Fjord Bank' }, true],
  [{ app: 'Safari', window: 'Sign up | ING' }, true],
  [{ app: 'Safari', window: 'Baking' }, false],
  [{ app: 'Notes', window: 'Fjordbank' }, false],
  [{ app: 'Ledger', window: 'Books' }, true],
])('hides %j: %s', (screen, hidden) => {
  expect(sensitiveScreen(screen)).toBe(hidden)
})

it('hides a front window and an app by name', () => {
  expect(isPrivateFront({ app: 'Safari', title: 'Accounts', url: 'https://fjordbank.example' })).toBe(true)
  expect([isSensitiveApp('ledger'), isSensitiveApp('Notes')]).toEqual([true, false])
})
