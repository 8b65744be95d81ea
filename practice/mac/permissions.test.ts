/*
 * Checks how prompts and stored answers work together, with a fake screen whose prompts stay open
 * until a test resolves them. State is kept in a folder of its own for each test.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { ScreenPage } from './chromium/screen-page.ts'
import { createPermissions } from './permissions.ts'
import { keepState } from './state.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'permissions-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

const size = { width: 800, height: 600 }

function setUp() {
  const prompts: ((allowed: boolean) => void)[] = []
  const call = () => new Promise((resolve) => prompts.push(resolve))
  const state = keepState(folder, size)
  return { state, prompts, ...createPermissions(state, { call } as unknown as ScreenPage) }
}

it('asks for the microphone once, and keeps the answer', async () => {
  const { ask, prompts } = setUp()
  const answers = Promise.all([ask('microphone'), ask('microphone')])
  // Both calls have run up to their first wait by now, and the second has joined the open prompt
  // of the first.
  expect(prompts).toHaveLength(1)
  prompts[0]!(true)
  expect(await answers).toEqual(['granted', 'granted'])
  // A second setup on the same folder acts as a restart: it knows only what was saved.
  const later = setUp()
  expect(await later.ask('microphone')).toBe('granted')
  expect(later.prompts).toHaveLength(0)
})

it('treats a permission that only the settings can grant as denied, whatever the prompt’s answer', async () => {
  const { ask, prompts, set, state } = setUp()
  expect(await ask('screen')).toBe('denied')
  set('screen', 'granted')
  // The prompt is answered after the settings have granted the permission, and its late "no" must
  // not undo that.
  prompts[0]!(false)
  expect(await ask('screen')).toBe('granted')
  expect(state.facts().permissions.screen).toBe('granted')
})

it('starts with defaults after a damaged file', () => {
  setUp().set('screen', 'granted')
  writeFileSync(join(folder, 'mac.json'), '{"permissions": {"scr')
  expect(keepState(folder, size).facts().permissions.screen).toBe('not-determined')
})
