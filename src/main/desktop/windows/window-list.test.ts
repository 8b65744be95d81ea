/*
 * Checks the window and display lists: which rows are kept, how they are ordered and given a
 * display, when titles are withheld, and how long a list is shared. The cache tests count helper
 * commands in asked and move a test clock instead of waiting. The last test covers the step below,
 * in which a command lost with the daemon is run once more.
 */
import { expect, test, vi } from 'vitest'
import { HelperRunError } from '../helper/run-result.ts'
import { createAskHelper } from './ask-helper.ts'
import { LIST_CACHE_MS } from './window-list.ts'
import { display, windowsForTests } from './windows.testing.ts'

test('lists valid windows, the visible ones first, each with its display', async () => {
  const { listWindows } = windowsForTests('darwin', [
    { id: 1, onScreen: false, minimized: true },
    { id: 2, pid: 0 },
    { id: 3, w: 0.5 },
    { id: 4, x: 1400, display: 77, bundle: 'app.notes' },
    { id: 5, display: 2, overlay: true, exe: '' },
    { id: 6, x: 90_000, title: undefined as never, minimized: 'no' as never },
  ])
  const { windows, caps, displays } = await listWindows()
  // Windows 2 and 3 are dropped for pid 0 and a width of 0.5, and z is numbered afterwards.
  // Display 77 does not exist, so window 4 goes by its centre, 1400 + 250 = 1650. Window 6 lies
  // beyond all displays and gets the nearest one.
  expect(windows.map(({ id, z, display: on }) => [id, z, on])).toEqual([
    [4, 0, 2],
    [5, 1, 2],
    [6, 2, 2],
    [1, 3, 1],
  ])
  const common = { app: 'Notes', pid: 7, y: 0, w: 500, h: 400 }
  expect(windows[0]).toEqual({
    ...common,
    title: 'Window 4',
    x: 1400,
    display: 2,
    z: 0,
    id: 4,
    onScreen: true,
    bundle: 'app.notes',
  })
  expect(windows[3]).toMatchObject({ onScreen: false, minimized: true })
  expect(caps).toEqual({ platform: 'darwin', supported: true, axTrusted: true, titles: true })
  // The helper's reply had no displays, so the list has none either, although each window has been
  // given one.
  expect(displays).toBeUndefined()
})

test.each([
  [{ titles: true, axTrusted: true }, 'privacy-gate-screen-capture'],
  [{ titles: false, axTrusted: false }, 'screen-recording-denied,accessibility-not-trusted'],
])('returns no titles without the Screen Recording permission (%j)', async (can, reason) => {
  const { listWindows, settings } = windowsForTests('win32', [], {
    listwindows: () => ({ ok: true, windows: [{ pid: 7, w: 9, h: 9, title: 'Secret' }], ...can }),
  })
  // The helper did send a title in both cases; this setting alone is enough to blank it.
  settings.screenCapture = false
  const { windows, caps } = await listWindows()
  // When the helper could not read titles, only that is reported and the setting is not named as a
  // second reason.
  expect([windows[0]?.title, caps.titles, caps.reason]).toEqual(['', false, reason])
})

test('shares a list until it expires, a fresh one is requested, or a window changes', async () => {
  const { listWindows, moveWindow, clock, asked } = windowsForTests('darwin', [{ minimized: true }])
  const plain = { axProbe: false }
  // Empties the log, does the work and returns the commands it caused, with each move shortened to
  // one word.
  const reads = async (work: () => Promise<unknown>) => {
    asked.length = 0
    await work()
    return asked.map((line) => (line.startsWith('move') ? 'move' : line))
  }
  // The second call joins the read that the first has just started.
  expect(await reads(() => Promise.all([listWindows(plain), listWindows(plain)]))).toEqual([
    'listwindows --no-ax-probe',
  ])
  expect((await listWindows(plain)).windows[0]).not.toHaveProperty('minimized')
  // This kind of list does not report minimized windows.
  expect(await reads(() => Promise.all([listWindows(), listWindows(), listWindows()]))).toEqual([
    'listwindows',
  ])
  // The reverse is allowed: a probed list holds all that a plain one does, so it is reused.
  expect(await reads(() => listWindows(plain))).toEqual([])
  expect(await reads(() => listWindows({ fresh: true }))).toEqual(['listwindows'])
  // An age of exactly LIST_CACHE_MS is already too old.
  clock.now += LIST_CACHE_MS
  expect(await reads(() => listWindows())).toEqual(['listwindows'])

  // A read that started before the move may be stale.
  const list = listWindows({ fresh: true })
  expect(await reads(() => moveWindow({ pid: 7 }, { x: 0, y: 0, w: 9, h: 9 }))).toEqual(['move'])
  await list
  // The earlier read finished after the move had cleared the cache, and must not put its list
  // back.
  expect(await reads(() => listWindows())).toEqual(['listwindows'])
})

test('reports why a list failed, and does not cache it', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const answers = { listwindows: () => ({ ok: false, error: 'busy' }) }
  const { listWindows, settings, asked } = windowsForTests('darwin', [], answers)
  const nothing = { platform: 'darwin', supported: false, axTrusted: false, titles: false }
  // Each round has to ask again, so the log grows by one command per round.
  for (let time = 1; time <= 2; time++) {
    expect(await listWindows()).toEqual({
      ok: false,
      windows: [],
      caps: { ...nothing, reason: 'helper-failed' },
    })
    expect(asked).toHaveLength(time)
  }
  settings.helper = null
  await listWindows()
  expect(await listWindows()).toMatchObject({ ok: false, caps: { reason: 'helper-missing' } })
  // Two calls without a helper give one warning, and the failed replies before them gave none.
  expect(warn).toHaveBeenCalledOnce()
  // Linux is turned down for its platform, before the helper matters.
  expect((await windowsForTests('linux', []).listWindows()).caps.reason).toBe('unsupported-platform')
})

test('lists displays without the background tasks’ one, on Windows without the helper', async () => {
  const shown = [display(1, 0, 1511, 982), display(99, 1511, 1511, 982)]
  const row = { id: 1, uuid: 'A', x: 0, y: 0, w: 1511, h: 982 }
  const told = { ok: true, displays: [row], windows: [], titles: true }
  const answers = { displays: () => told, listwindows: () => told }
  const mac = windowsForTests('darwin', [], answers, shown)
  expect(await mac.listDisplays()).toMatchObject([{ id: 1, key: 'uuid:A' }])
  // The window list keeps display 99; only listDisplays leaves it out.
  expect((await mac.listWindows()).displays).toMatchObject([{ id: 1 }, { id: 99 }])
  expect(await mac.listDisplays()).toMatchObject([{ id: 1, key: 'uuid:A' }])
  // The second listDisplays took its displays from the cached window list, so the displays command
  // ran once.
  expect(mac.asked).toEqual(['displays', 'listwindows'])

  const windows = windowsForTests('win32', [], answers, shown)
  // The key comes from the operating system's own display data here, since no uuid was asked for.
  expect(await windows.listDisplays()).toMatchObject([{ id: 1, key: 'builtin' }])
  expect(windows.asked).toEqual([])
})

test('retries a command that was lost with the macOS daemon, but not a refusal', async () => {
  const once = vi.fn(async () => ({ stdout: '{"ok":true}', stderr: '' }))
  const lost = new HelperRunError('daemon exited (1)', { reason: 'child_exit' })
  const ask = (name: 'darwin' | 'win32', error: Error) =>
    createAskHelper({ os: { name }, runHelper: () => Promise.reject(error), runHelperOnce: once })(
      ['displays'],
      500,
    )
  // The first run is rejected because the daemon exited, so this answer comes from the single run.
  expect(await ask('darwin', lost)).toEqual({ ok: true })
  expect(once).toHaveBeenCalledWith(['displays'], { timeout: 500 })
  expect(await ask('win32', lost)).toBeNull()
  // An exit code is an answer from the helper, so running the command again is no use.
  expect(await ask('darwin', new HelperRunError('exit 2', { code: 2 }))).toBeNull()
  expect(once).toHaveBeenCalledOnce()
})
