/*
 * Checks which app is activated while Settings is in front: none for "front" or for a name that
 * counts as the same app, and otherwise the target itself.
 */
import { expect, it, vi } from 'vitest'
import type { OpenDeps } from '../open/deps.ts'
import { focusForGuide } from './focus.ts'

it.each([
  ['front', 'Settings', []],
  ['System Settings', 'Settings', []],
  ['Notes', 'Notes', ['Notes']],
])('guides on %s in %s and brings %j forward', async (target, app, activated) => {
  const activateApp = vi.fn(async (_name: string) => ({ ok: true }))
  const deps = { activateApp, frontApp: async () => 'Settings' } as Partial<OpenDeps> as OpenDeps
  expect(await focusForGuide(target, deps, { get: () => undefined })).toEqual({ ok: true, app })
  expect(activateApp.mock.calls.flat()).toEqual(activated)
})
