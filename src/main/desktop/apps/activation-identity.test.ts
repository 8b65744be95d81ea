import { expect, test } from 'vitest'
import { resolveActivationIdentity, withResolvedActivation } from './activation-identity.ts'

const running = [
  { name: 'Notes', pid: 4, bundle: 'com.apple.Notes' },
  { name: 'Google Chrome', pid: 5 },
  { name: 'Code', pid: 6, bundle: 'maker.code' },
]
const installed: Record<string, { id: string; name: string }> = {
  'Visual Studio Code': { id: 'Maker.Code', name: '' },
  Mail: { id: '', name: 'Mail!' },
}

test.each([
  [
    { pid: 4.9, name: 'Code' },
    { app: 'Notes', bundle: 'com.apple.Notes' },
  ],
  [
    { pid: 99, name: ' notes ' },
    { app: 'Notes', bundle: 'com.apple.Notes' },
  ],
  [{ name: 'Visual Studio Code' }, { app: 'Code', bundle: 'Maker.Code' }],
  [{ name: 'Mail' }, { app: 'Mail!' }],
  [{ name: 'chrome' }, { app: 'Google Chrome' }],
  [{ name: 'hrome' }, null],
  [{ pid: 99 }, null],
])('identifies an application from the request: %o', async (target, expected) => {
  const deps = { running: async () => running, bundleInfo: async (name: string) => installed[name] ?? null }
  expect(await resolveActivationIdentity(target, deps)).toEqual(expected)
})

test('passes the identity to an activation, and names the application in its result', async () => {
  const notes = { app: 'Notes', bundle: 'com.apple.Notes' }
  const activate = async (_: null, target: object) => {
    return { ok: true, app: 'notes', seen: await (target as { resolved: Promise<unknown> }).resolved }
  }
  const found = withResolvedActivation(async () => notes)(activate)
  expect(await found(null, { name: 'notes' })).toEqual({ ok: true, seen: notes, ...notes })

  const failing = withResolvedActivation(() => Promise.reject(new Error('no')))(activate)
  expect(await failing(null, 'notes')).toEqual({ ok: true, app: 'notes', seen: null })
  const slow = withResolvedActivation(() => new Promise(() => {}), 5)
  expect(await slow(() => ({ ok: true, app: 'notes' }))(null, {})).toEqual({ ok: true, app: 'notes' })
  const refused = { ok: false }
  expect(await slow(() => refused)(null, {})).toBe(refused)
})
