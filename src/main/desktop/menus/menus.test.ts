/*
 * Tests menu listing, menu pressing and the bridge over them with a fake helper that gives
 * prepared replies and records requests. Checking the recorded requests as well as the results
 * shows whether a refusal came before or after the helper was asked. Each fixture has its own
 * menus, cache and clock, but process leases are kept per pid for the whole module. A first press
 * normally lists the menus to learn which commands quit, hence the recurring order of 'list'
 * before 'press'.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { SystemName } from '../../../platform/operating-system.ts'
import { HelperRunError, type RunHelper } from '../helper/run-result.ts'
import { createMenuBridge } from './menu-bridge.ts'
import { createMenus } from './menus.ts'
import { withPidLease } from './process-lease.ts'

beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))

/**
 * The empty default for `keys` counts as having no shortcut, because `itemsOf` drops empty chords.
 */
const item = (path: string, keys = '') => ({ path: path.split(' > '), enabled: true, checked: false, keys })
const timeout = new HelperRunError('too slow', { killed: true })

type Reply = object | Error

/** An application with a fake helper. `asked` holds the requests that reached it. */
function fixture(
  replies: { list?: Reply; press?: Reply },
  system: SystemName = 'darwin',
  bundle = 'org.editor',
) {
  const asked: { op: 'list' | 'press'; [key: string]: unknown }[] = []
  const time = { now: 0 }
  const stop = new AbortController()
  const runHelperOnce: RunHelper = async (_, { input = '', signal } = {}) => {
    // Comes before the request is recorded, so `asked` holds no request whose signal was already
    // aborted.
    if (signal?.aborted) throw new HelperRunError('aborted', { code: 'ABORT_ERR' })
    const request = JSON.parse(input)
    asked.push(request)
    // The default reply suits both operations: `items` is read for a list, `pressed` for a press.
    const reply = replies[request.op as 'list' | 'press'] ?? { ok: true, items: [], pressed: true }
    if (reply instanceof Error) throw reply
    // Puts another line of output before the reply, which the reader has to get past.
    return { stdout: `reading menus\n${JSON.stringify(reply)}\n`, stderr: '' }
  }
  const deps = {
    os: { name: system },
    runHelperOnce,
    axControlAllowed: () => true,
    inputSignal: () => stop.signal,
    appOf: async () => ({ name: '', bundle }),
    // The clock moves only when a test changes `time.now`, so the cache can expire without
    // waiting.
    now: () => time.now,
  }
  const menus = createMenus(deps)
  // The bridge gets the same menus, so both share the remembered quit commands and the cached
  // listings.
  return { asked, time, stop, ...menus, ...createMenuBridge({ ...deps, menus }) }
}

const ops = ({ asked }: ReturnType<typeof fixture>) => asked.map(({ op }) => op)

test('never presses what quits the application, whatever it is called', async () => {
  // The title patterns don't know "Beenden", so only the shortcut cmd+q reveals that it quits.
  const editor = fixture({
    list: { ok: true, items: [item('Datei > Beenden…', 'cmd+q'), item('Datei > Neu')] },
  })
  const refused = { ok: false, reason: 'quit-item' }
  // This press reads the menus and remembers the quit command under its `pathKey`. That key
  // ignores case and a trailing ellipsis, so "Beenden..." is refused next without another listing.
  expect(await editor.pressMenu(7, ['Datei', 'beenden'])).toEqual(refused)
  expect(await editor.pressMenu(7, ['Datei', 'Beenden...'])).toEqual(refused)
  expect(await editor.pressMenu(7, ['Datei', 'Neu'])).toMatchObject({ ok: true, pressed: true })
  expect(ops(editor)).toEqual(['list', 'press'])
})

test.each([{}, { skipped: 'submenus' }])(
  'nor on Windows, where no menu is opened for it: %o',
  async (rest) => {
    const list = { ok: true, items: [item('Datei > Beenden', 'Alt+F4')], ...rest }
    const editor = fixture({ list }, 'win32', 'editor.exe')
    // A listing with `skipped` is returned before its quit commands are remembered, so `pressMenu`
    // has to check the path against the listing itself.
    expect(await editor.pressMenu(7, ['Datei', 'Beenden'])).toEqual({ ok: false, reason: 'quit-item' })
    expect(editor.asked).toEqual([{ op: 'list', pid: 7, open: false }])
  },
)

test('presses nothing while the quit command is unknown', async () => {
  const editor = fixture({ list: timeout })
  // A listing that times out leaves open whether "Beenden" quits, so the press is refused instead
  // of tried.
  expect(await editor.pressMenu(7, ['Datei', 'Beenden'])).toEqual({ ok: false, reason: 'timeout' })
  expect(ops(editor)).toEqual(['list'])
})

test.each([
  ['com.apple.Terminal', 'terminal-app-denied'],
  ['com.1password.1password', 'credential-app-denied'],
  ['', 'app-unknown'],
])('leaves the menus of some applications alone: %s', async (bundle, reason) => {
  const app = fixture({}, 'darwin', bundle)
  expect(await app.pressMenu(7, ['Shell', 'New Window'])).toEqual({ ok: false, reason })
  expect(await app.menuPressBridge({ pid: 7, path: ['Shell', 'New Window'] })).toEqual({
    ok: false,
    error: reason,
  })
  expect(await app.menuListBridge({ pid: 7 })).toMatchObject({ ok: false, error: reason })
  expect(app.asked).toEqual([])
})

// Each row holds the helper's reply to a press, then what `pressMenu` returns, then what the
// bridge tells its caller. A timeout counts as ok with `maybeLanded`, because the command may have
// run. An error outside `HELPER_REFUSALS`, such as 'kAXErrorFailure', becomes 'helper-failed'.
test.each<[Reply, object, object]>([
  [timeout, { ok: true, pressed: false, maybeLanded: true }, { ok: true, delivery: 'sent-unconfirmed' }],
  [
    { ok: false, error: 'not-found', missing: 'New' },
    { ok: false, reason: 'not-found', missing: 'New' },
    { ok: false, error: 'not-found' },
  ],
  [
    { ok: false, error: 'kAXErrorFailure' },
    { ok: false, reason: 'helper-failed' },
    { ok: false, error: 'helper-failed' },
  ],
  [
    new HelperRunError('helper-missing', { code: 'ENOENT' }),
    { ok: false, reason: 'helper-missing' },
    { ok: false, error: 'helper-missing' },
  ],
])('reports how a press ended: %o', async (press, result, delivery) => {
  const editor = fixture({ press })
  expect(await editor.pressMenu(7, ['File', 'New'])).toMatchObject(result)
  expect(await editor.menuPressBridge({ pid: 7, path: ['File', 'New'] })).toEqual(delivery)
})

test('presses a command that is written in another way than in the menu', async () => {
  const list = { ok: true, items: [item('File > Save As…'), item('File > Don’t Keep')] }
  // Every press fails with 'not-found', which is what makes `pressMenu` look for another spelling
  // in the listing.
  const editor = fixture({ list, press: { ok: false, error: 'not-found', missing: 'Save As...' } })
  await editor.pressMenu(7, ['File', 'Save As...'])
  await editor.pressMenu(7, ['File', "Don't Keep"])
  await editor.pressMenu(7, ['File', 'Keep'])
  // The first two paths are pressed again as the menu spells them. "Keep" matches no listed
  // command as a whole, so it is tried once.
  expect(editor.asked.flatMap(({ op, path }) => (op === 'press' ? [path] : []))).toEqual([
    ['File', 'Save As...'],
    ['File', 'Save As…'],
    ['File', "Don't Keep"],
    ['File', 'Don’t Keep'],
    ['File', 'Keep'],
  ])
})

test('a press waits while the process is being changed, and a stop ends the wait', async () => {
  const editor = fixture({})
  const { promise: change, resolve: finish } = Promise.withResolvers<void>()
  // Takes the lease for process 7 before the press asks for it, so the press has to queue until
  // `finish` is called.
  const changed = withPidLease(7, () => change)
  const press = editor.pressMenu(7, ['File', 'New'])
  // Process 8 has its own lease and isn't held up.
  expect(await editor.pressMenu(8, ['File', 'New'])).toMatchObject({ ok: true })
  expect(editor.asked.filter(({ op, pid }) => op === 'press' && pid === 7)).toEqual([])
  // The stop has to come before `finish`, or the press could start with a signal that isn't
  // aborted yet.
  editor.stop.abort()
  finish()
  await changed
  expect(await press).toEqual({ ok: false, reason: 'aborted' })
})

test('caches the menus on Windows, and rereads them after a press', async () => {
  const list = { ok: true, route: 'uia', items: [item('File > New'), item('File > Beenden', 'Alt+F4')] }
  const editor = fixture({ list }, 'win32', 'editor.exe')
  // The route 'uia' puts this listing in the cache, so the next `listMenu` doesn't reach the
  // helper.
  await editor.listMenu(7, { open: true })
  expect(await editor.listMenu(7)).toMatchObject({ ok: true, partial: false, items: [{}, {}] })
  expect(await editor.pressMenu(7, ['File', 'Beenden'])).toEqual({ ok: false, reason: 'quit-item' })
  // A press drops the cached listing, so the `listMenu` after it asks the helper again.
  await editor.pressMenu(7, ['File', 'New'])
  await editor.listMenu(7)
  // Moves past the cache's 15,000 ms, which causes the last 'list'.
  editor.time.now += 60_000
  await editor.listMenu(7)
  expect(ops(editor)).toEqual(['list', 'press', 'list', 'list'])
})

test('shows pages only the commands that they may press, up to a limit', async () => {
  const many = Array.from({ length: 500 }, (_, at) => item(`Font > Font ${at}`, 'cmd+t'))
  // Left out for three reasons: a quit shortcut, a title that destroys something, and a title of
  // 90 characters, which `cleanMenuPath` alone would accept.
  const hidden = [item('File > Beenden', 'cmd+q'), item('Edit > Delete'), item(`File > ${'x'.repeat(90)}`)]
  const few = fixture({ list: { ok: true, items: [...hidden, null, item('File > New')], partial: true } })
  expect(await few.menuListBridge({ pid: 7 })).toEqual({
    ok: true,
    rows: [{ path: ['File', 'New'], enabled: true }],
    partial: true,
  })
  const { rows, partial } = await fixture({ list: { ok: true, items: many } }).menuListBridge({ pid: 7 })
  // Of 500 harmless commands 400 are returned, and `partial` says that some were cut although the
  // helper's list was complete.
  expect([rows.length, partial]).toEqual([400, true])
  expect(await few.menuListBridge({ pid: '7' })).toMatchObject({ ok: false, error: 'invalid-request' })
})
