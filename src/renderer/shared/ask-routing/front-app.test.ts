/*
 * Checks how the application, window title and services that accompany an ask are worked out when
 * sources answer, fail or give untidy text. The stubs in `deps` stand for the desktop, and single
 * cases replace one of them by spreading over it. Failing sources must lead to plain fallback
 * values, since the functions that take them are expected to resolve and not to reject.
 */
import { expect, test } from 'vitest'
import {
  frontAppForAsk,
  frontWindowTitle,
  type NamedAppPeek,
  namedAppState,
  peekNamedApp,
  type WindowList,
} from './front-app.ts'
import { routeSurfaces } from './route-surfaces.ts'

const deps = {
  isJarnApp: (name: string) => name === 'Jarn',
  userFocusTarget: async () => ({ name: ' Safari ', url: 'https://a.example' }),
  namedAppWindow: async (): Promise<NamedAppPeek> => ({ kind: 'running', app: 'Notes' }),
}
/**
 * Rejects on every call, and fits any of the asynchronous sources because its promise never yields
 * a value.
 */
const fail = () => Promise.reject(new Error('closed'))

test('uses the application that the user is in, never Jarn itself', async () => {
  const nowhere = { app: '', url: '', substituted: false }
  expect(await frontAppForAsk(async () => ' Notes ', deps)).toEqual({ ...nowhere, app: 'Notes' })
  const target = { app: 'Safari', url: 'https://a.example', substituted: true }
  expect(await frontAppForAsk(async () => 'Jarn', deps)).toEqual(target)
  expect(await frontAppForAsk(fail, deps)).toEqual(nowhere)
  // `substituted` stays true although the earlier application is unknown, so Jarn's own name is
  // not reported in its place.
  const untold = await frontAppForAsk(async () => 'Jarn', { ...deps, userFocusTarget: fail })
  expect(untold).toEqual({ ...nowhere, substituted: true })
  expect(await peekNamedApp('open Notes', { ...deps, namedAppWindow: fail })).toEqual({ kind: 'none' })
})

test('finds the title of the topmost window', () => {
  const windows: WindowList['windows'] = [
    { app: 'notes', title: 'behind', z: 3 },
    { app: 'Notes ', title: ' My\u0000\n list ', z: 2 },
    { app: 'Notes', title: '  ', z: 1 },
    { app: 'Notes', title: 'minimized', minimized: true, z: 0 },
    { app: 'Notes', title: 'elsewhere', onScreen: false, z: 0 },
    { app: 'Mail', title: 'Inbox', z: 0 },
    { app: 'Notes', title: 'no place' },
  ]
  // The window at z 1 is topmost but its title is blank, so the one at z 2 wins. A window without
  // z sorts last, and names match regardless of case and outer spaces.
  expect(frontWindowTitle('Notes', { ok: true, caps: { titles: true }, windows })).toBe('My list')
  expect(frontWindowTitle('Notes', { ok: true, caps: { titles: false }, windows })).toBe('')
  expect(frontWindowTitle('', { ok: true, caps: { titles: true }, windows })).toBe('')
})

// The frontmost application is "Notes" in each case, so ` notes ` counts as front although its
// peek says only `running`.
test.each<[NamedAppPeek, string | undefined]>([
  [{ kind: 'none' }, undefined],
  [{ kind: 'withheld', app: 'Keys' }, undefined],
  [{ kind: 'not-running', app: 'Mail' }, 'not-running'],
  [{ kind: 'front', app: 'Mail' }, 'front'],
  [{ kind: 'running', app: ' notes ' }, 'front'],
  [{ kind: 'no-window', app: 'Mail' }, 'running'],
])('reports the state of the named application: %o', (peek, state) => {
  expect(namedAppState('Notes', peek)?.state).toBe(state)
})

test('lists the user’s services for the router', async () => {
  const addresses = [
    'https://b.example/1',
    'https://www.a.example',
    'https://A.example/x',
    'junk',
    'https://c.example',
  ]
  const gh = { tool: 'gh', service: 'github', authed: true }
  const surfaces = {
    surfaceInventory: async () => ({ cli: [gh], mcp: [], connectors: [], connectorWrites: [] }),
    visitedAddresses: () => addresses,
    isServiceHost: (host: string) => host !== 'c.example',
  }
  const web = ['a.example', 'b.example']
  expect(await routeSurfaces(surfaces)).toEqual({ cli: [gh], mcp: [], connectors: [], web })
  expect(await routeSurfaces({ ...surfaces, surfaceInventory: fail })).toMatchObject({ cli: [], web })
  // A failed inventory alone still leaves the visited hosts to offer; only with both empty is the
  // result undefined.
  expect(
    await routeSurfaces({ ...surfaces, surfaceInventory: fail, visitedAddresses: () => [] }),
  ).toBeUndefined()
})
