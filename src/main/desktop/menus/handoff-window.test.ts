/*
 * Runs the resolver on made-up window lists and checks its refusals first, then its choice among
 * several windows. `setUp` supplies dependencies under which a hand-over succeeds, so a case
 * states only what differs from that.
 */
import { expect, test } from 'vitest'
import { createHandoffWindow, type HandoffWindowDeps } from './handoff-window.ts'
import { windowRows } from './windows.testing.ts'

const FILES = { app: 'Files', bundle: 'com.apple.finder', pid: 3 }
/**
 * An empty entry takes the defaults of `windowRows`. The expectations below rely on those being a
 * window of Notes with process 7.
 */
const [FRONT, NOTES] = windowRows(FILES, {})

function setUp(deps: Partial<HandoffWindowDeps>, windows = [FRONT!, NOTES!]) {
  return createHandoffWindow({
    os: { name: 'darwin' },
    backgroundMutationEnabled: () => true,
    axControlAllowed: () => true,
    listWindows: async () => ({ ok: true, windows, caps: {} as never }),
    withoutDeskWindows: (rows) => rows.filter(({ display }) => display !== 9),
    isJarnApp: (name) => name === 'Jarn',
    probe: async () => ({ ok: true }),
    ...deps,
  })
}

const answers = (reason: string) => ({ probe: async () => ({ ok: false as const, reason }) })
const terminal = { app: 'Terminal', bundle: 'com.apple.Terminal', pid: 5 }

// The third entry replaces the window list and the fourth the application asked for; by default
// Files is in front and Notes behind it. The first `user-in-app` case also has a failing probe,
// which shows that the check for the user's application comes before the probe. Jarn's window on
// top does not count there, so Notes is in front.
test.each<
  [reason: string, Partial<HandoffWindowDeps>, windows?: Parameters<typeof windowRows>, app?: string]
>([
  ['background-acting-off', { backgroundMutationEnabled: () => false }],
  ['unsupported-platform', { os: { name: 'win32' } }],
  ['accessibility-off', { axControlAllowed: () => false }],
  ['no-window-list', { listWindows: async () => ({ ok: false, windows: [], caps: {} as never }) }],
  ['no-window-here', {}, [FILES]],
  ['no-window-here', {}, [FILES, { minimized: true }, { onScreen: false }, { id: 0 }, { display: 9 }]],
  ['credential-app', {}, [FILES, { app: 'Passwords', bundle: 'com.apple.Passwords' }], 'Passwords'],
  ['terminal', {}, [FILES, terminal], 'Terminal'],
  ['terminal', {}, [terminal, FILES], 'Terminal'],
  ['cannot-act', {}, [FILES, { bundle: undefined }]],
  ['cannot-act', {}, [FILES, { app: 'Safari' }], 'Safari'],
  ['user-in-app', answers('input-monitoring-off'), [{ app: 'Jarn', pid: 1 }, {}, FILES]],
  // The user is in another window of the same process.
  ['user-in-app', {}, [{ id: 20 }, FILES, { id: 21 }]],
  ['input-monitoring-off', answers('input-monitoring-off')],
  ['private-api-unavailable', answers('private-api-unavailable')],
  ['cannot-act', answers('nothing-to-inspect')],
  ['cannot-act', { probe: () => Promise.reject(new Error('gone')) }],
])('hands over no window: %s', async (reason, deps, windows = [FILES, {}], app = 'Notes') => {
  const resolve = setUp(deps, windowRows(...windows))
  expect(await resolve(app, { pid: 7, windowId: 21 })).toMatchObject({ ok: false, reason })
})

// Files has window 1 and Notes has 2 and 3, with 2 in front. An unknown window 99, or one that
// belongs to Files, is ignored and 2 is chosen. The result carries the application's name from the
// list, so `notes` comes back as `Notes`.
test.each([
  ['notes', undefined, 2],
  ['Notes', { pid: 7, windowId: 3 }, 3],
  ['Notes', { pid: 7, windowId: 99 }, 2],
  ['Notes', { pid: 3, windowId: 1 }, 2],
])('hands over the window of %s that was used last, else its front one', async (app, observed, windowId) => {
  const resolve = setUp({}, windowRows(FILES, {}, {}).toReversed())
  expect(await resolve(app, observed)).toEqual({ ok: true, window: { app: 'Notes', pid: 7, windowId } })
})
