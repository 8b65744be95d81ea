/*
 * Runs the front, user and running-app lookups against a made-up computer whose helper answers,
 * tool output, windows and clock are fields of one `state` object. A test changes a field and asks
 * again, so the same instance carries its caches and notes from one step to the next. Time stands
 * still until a test moves `state.now`, which makes the age of a cached answer exact.
 * `state.asked` records helper words and tool names in the order they are started, and so shows
 * whether an answer came from a cache or from a new read.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { SystemName, ToolResult } from '../../../platform/operating-system.ts'
import type { DesktopWindow } from '../../../shared/ipc/windows.ts'
import { HelperRunError } from '../helper/run-result.ts'
import type { PerceptionFront } from './front-store.ts'
import { createFrontApps, OSA_SCRIPT } from './frontmost.ts'

const NOTES = { name: 'Notes', bundle: 'com.apple.Notes' }
const JARN = { name: 'Jarn', bundle: 'com.jarn.desktop' }
const NOTHING = { name: '', bundle: '', appKey: '' }
/**
 * Well above zero, because a `lastInputAt` of 0 means that there was no input yet. START - 10_000
 * is still a real time, 990_000.
 */
const START = 1_000_000

const log = vi.spyOn(console, 'log')
const warn = vi.spyOn(console, 'warn')
// Resetting clears the counts as well, so the once and twice checks on log lines hold for a single
// test. The empty implementation keeps the lines out of the test output.
beforeEach(() => {
  for (const spy of [log, warn]) spy.mockReset().mockImplementation(() => {})
})

/** A computer whose helper and tools give the test's answers. Anything else fails. */
function computer(name: SystemName = 'darwin') {
  // The word is recorded before the answer is awaited, so a command that is still pending is in
  // here, too.
  const asked: string[] = []
  const state = {
    now: START,
    helper: {} as Record<string, unknown>,
    tools: {} as Record<string, string>,
    windows: [] as Partial<DesktopWindow>[],
    asked,
  }
  // Answers by the first argument. A string goes out unchanged, so that a test can send broken
  // JSON; other values are serialised. A word without an answer rejects like a command that exits
  // with code 1.
  const runHelper = async ([word = '']: readonly string[]) => {
    asked.push(word)
    // The answer is looked up when the command starts and may be a promise. A test can therefore
    // hold one read open, and replacing the answer later doesn't change that read.
    const reply = await state.helper[word]
    if (reply === undefined) throw new HelperRunError('Command failed', { code: 1 })
    return { stdout: typeof reply === 'string' ? reply : JSON.stringify(reply), stderr: '' }
  }
  // A tool without an answer resolves with code 1 and does not reject, unlike the helper above.
  const run = async (tool: string, args: readonly string[]): Promise<ToolResult> => {
    const word = tool.split('/').at(-1)!
    asked.push(word)
    // Both the front script and the script that lists apps run through osascript. The script text
    // in the second argument tells them apart, so the first is answered from `front` and the
    // second from `osascript`; `asked` shows osascript for both.
    const stdout = state.tools[args[1] === OSA_SCRIPT ? 'front' : word]
    return stdout === undefined ? { code: 1, stdout: '', stderr: '' } : { code: 0, stdout, stderr: '' }
  }
  const apps = createFrontApps({
    os: { name, run },
    runHelper,
    isJarnApp: (app) => app === 'Jarn',
    listWindows: async () => ({ windows: state.windows as DesktopWindow[] }),
    cachedAppVersion: () => '4.11',
    now: () => state.now,
  })
  // `state` is the same object that the fakes above read, so tests must change its fields and not
  // replace it.
  return { ...apps, state }
}

// The chain moves on when the helper rejects, says it is not ok, gives no name or prints something
// that isn't JSON. The script's line is split at its last comma, so "Nuts, Bolts & Co, org.nuts"
// keeps the comma in the name.
test('on macOS asks the helper, then a script, and finally returns an unknown app', async () => {
  const { getFrontmostAppInfo, state } = computer()
  state.helper.frontapp = { ok: true, ...NOTES, pid: 7 }
  expect(await getFrontmostAppInfo()).toEqual({ ...NOTES, appKey: '' })
  expect(log).toHaveBeenCalledExactlyOnceWith(
    '[jarn-frontmost] name="Notes" bundle="com.apple.Notes" appKey="" via=ax version="4.11"',
  )
  for (const useless of [{ ok: true, name: '', bundle: '' }, { ok: false, ...NOTES }, 'half an ans']) {
    state.helper.frontapp = useless
    state.tools.front = 'Nuts, Bolts & Co, org.nuts\n'
    expect(await getFrontmostAppInfo({ quiet: true })).toMatchObject({
      name: 'Nuts, Bolts & Co',
      bundle: 'org.nuts',
    })
  }
  // Now neither source answers, and the result is empty fields instead of a rejection.
  delete state.tools.front
  expect(await getFrontmostAppInfo({ quiet: true })).toEqual(NOTHING)
  // Still the one line of the first call, as the later calls were quiet.
  expect(log).toHaveBeenCalledOnce()
})

// The activation list names the app "Notizen", as the user sees it. The running apps hold both
// names, and through them the result gets "Notes", the name that other lookups use.
test('calls an app by its own name where the system shows another one', async () => {
  const { resolveUserFrontmostApp, runningAppsDetailed, state } = computer()
  const notes = { name: 'Notes', shownName: 'Notizen', pid: 7, bundle: NOTES.bundle }
  state.helper.runningapps = [notes]
  state.tools.lsappinfo = 'ASN:0x0-0x4-"Notizen":'
  expect(await runningAppsDetailed()).toEqual([notes])
  expect(await resolveUserFrontmostApp()).toMatchObject({ name: 'Notes', source: 'activation' })
})

// A stored front counts when it has a bundle, the feed receives input, the last input is at least
// 500 ms old and no disturbance was noted within the last 1000 ms. Otherwise the read falls back
// to the helper, which says "Live" here, so the name tells which source answered.
test('uses the store only while nothing can have changed the front', async () => {
  const { getFrontmostAppInfo, setFrontmostStore, noteFrontmostDisturbed, state } = computer()
  state.helper.frontapp = { ok: true, name: 'Live', bundle: 'live' }
  const stored: PerceptionFront = {
    app: 'Notes',
    bundle: 'com.apple.Notes',
    pid: 7,
    lastInputAt: 0,
    inputAvailable: true,
    seq: 1,
  }
  // Sets a new store for each read. The hold after a disturbance is kept apart from the store, so
  // replacing the store doesn't end it.
  const read = async (change: Partial<PerceptionFront> = {}) => {
    setFrontmostStore(() => ({ ...stored, ...change }))
    return (await getFrontmostAppInfo({ fromStore: true, quiet: true })).name
  }
  expect(await read()).toBe('Notes')
  expect(await read({ lastInputAt: START - 10_000 })).toBe('Notes')
  // Neither of the two reads started the helper.
  expect(state.asked).toEqual([])

  // 100 ms is less than the 500 ms that a front may need to settle after input.
  expect(await read({ lastInputAt: START - 100 })).toBe('Live')
  expect(await read({ bundle: '' })).toBe('Live')
  expect(await read({ inputAvailable: false })).toBe('Live')
  noteFrontmostDisturbed()
  expect(await read()).toBe('Live')
  // The hold ended at START + 1000, so 5000 ms later the store counts again.
  state.now += 5000
  expect(await read()).toBe('Notes')
  // A store that throws is treated like one without an answer, so the caller gets the live front
  // and no error.
  setFrontmostStore(() => {
    throw new Error('the stream has ended')
  })
  expect((await getFrontmostAppInfo({ fromStore: true })).name).toBe('Live')
})

// Follows one instance as its knowledge ages: the last front read is a snapshot, then the
// activation order of the system has its say, then the window stack is a guess, and the old
// snapshot comes last. The steps build on each other, because each moves the clock further from
// the last read of Notes.
test('takes the user’s app from the last front read, or else from the system', async () => {
  const { getFrontmostAppInfo, resolveUserFrontmostApp, knownUserFrontmostApp, state } = computer()
  const see = (app: object) => {
    state.helper.frontapp = { ok: true, ...app }
    return getFrontmostAppInfo({ quiet: true })
  }
  expect(await resolveUserFrontmostApp()).toBeNull()
  // Jarn and the Dock are passed over, and the underscore in "Google_Chrome" is read as a space.
  // This list holds no bundle ids, so the bundle stays empty.
  state.tools.lsappinfo = 'ASN:0x0-0x1-"Jarn": ASN:0x0-0x2-"Dock": ASN:0x0-0x3-"Google_Chrome":'
  const chrome = { name: 'Google Chrome', bundle: '', appKey: '', source: 'activation' }
  expect(await resolveUserFrontmostApp()).toEqual(chrome)
  expect(await knownUserFrontmostApp()).toEqual(chrome)

  await see(NOTES)
  // Neither Jarn nor Spotlight replaces Notes as the app that the user was in.
  await see(JARN)
  await see({ name: 'Spotlight', bundle: 'com.apple.Spotlight' })
  const notes = { ...NOTES, appKey: '', source: 'snapshot' }
  expect(await resolveUserFrontmostApp()).toEqual(notes)
  // At 20 seconds the snapshot no longer wins by itself, and the system's answer is taken over it.
  state.now += 20_000
  expect(await resolveUserFrontmostApp()).toEqual(chrome)
  state.now += 5000
  // The system now names the same app as the snapshot. The snapshot is returned, with the bundle
  // that the list can't give.
  state.tools.lsappinfo = `ASN:0x0-0x4-"${NOTES.name}":`
  expect(await resolveUserFrontmostApp()).toEqual(notes)

  state.now += 10 * 60_000
  delete state.tools.lsappinfo
  // With the snapshot over ten minutes old and no activation list, the first window that is on
  // screen and not Jarn's decides. Chat is skipped because its window is off screen.
  state.windows = [
    { app: 'Jarn', onScreen: true },
    { app: 'Chat', bundle: 'chat', onScreen: false },
    { app: 'Files', bundle: 'files', onScreen: true },
  ]
  expect(await resolveUserFrontmostApp()).toMatchObject({ name: 'Files', source: 'window-stack' })
  // A guess from the window stack doesn't count as known.
  expect(await knownUserFrontmostApp()).toBeNull()
  expect(log).toHaveBeenLastCalledWith(
    '[jarn-frontmost] pre-focus snapshot was stale — recovered "Files" from the window stack (a guess: context only, never activated)',
  )
  state.now += 60_000
  state.windows = []
  expect(await resolveUserFrontmostApp()).toMatchObject({ name: 'Notes', source: 'stale' })

  // Without an answer from the system, asking again does not make it known for longer.
  await see(NOTES)
  // The first question comes 20 seconds after the read and the second 40 seconds after it. If the
  // first had renewed the snapshot's age, the second would see it as 20 seconds old and still call
  // it a snapshot.
  for (const source of ['snapshot', 'stale']) {
    state.now += 20_000
    expect(await resolveUserFrontmostApp()).toMatchObject({ name: 'Notes', source })
  }
})

// Asking for the front and for the apps at once costs one helper command, as `asked` shows. Names
// and programs are normalised on the way: "Windows Explorer" becomes "File Explorer", and
// "Chrome.EXE" becomes "chrome.exe" as a bundle and "chrome" in the snapshot.
test('Windows reads front and apps from one snapshot, each process once', async () => {
  const { getFrontmostAppInfo, runningAppsDetailed, winDesktopSnapshot, state } = computer('win32')
  const chrome = { name: 'Google Chrome', exe: 'Chrome.EXE', pid: 7, title: 'x'.repeat(300), hwnd: '66' }
  // Process 8 is in here twice and its first row is kept. The row without a pid is dropped, and
  // the running list has no second Chrome, whose name differs only in case.
  const apps = [
    chrome,
    { name: 'Windows Explorer', exe: 'explorer.exe', pid: 8, hwnd: 0, overlay: true },
    { name: 'Other', exe: 'other.exe', pid: 8 },
    { name: 'Notes (Mac)', exe: 'notes.exe', pid: 9 },
    { name: 'No process', exe: 'none.exe' },
    { name: 'google chrome', exe: 'chrome.exe', pid: 10 },
  ]
  state.helper.runningapps = { front: chrome, apps }
  const [front, running] = await Promise.all([getFrontmostAppInfo(), runningAppsDetailed()])
  expect(front).toEqual({ name: 'Google Chrome', bundle: 'chrome.exe', appKey: '' })
  expect(running).toEqual([
    { name: 'Google Chrome', pid: 7 },
    { name: 'File Explorer', pid: 8 },
  ])
  expect(state.asked).toEqual(['runningapps'])
  // The title is cut from 300 to 200 characters and a missing one becomes empty. The handle "66"
  // becomes a number, while a handle of 0 is left out.
  expect((await winDesktopSnapshot())?.apps.slice(0, 2)).toEqual([
    { name: 'Google Chrome', exe: 'chrome', pid: 7, title: 'x'.repeat(200), hwnd: 66 },
    { name: 'File Explorer', exe: 'explorer', pid: 8, title: '', overlay: true },
  ])

  state.now += 60_000
  // The helper may also answer with a bare list. Then the snapshot has apps but an empty front,
  // and the front application is asked for with a command of its own.
  state.helper.runningapps = apps
  expect(await winDesktopSnapshot()).toMatchObject({
    front: { name: '', pid: 0 },
    apps: [{ pid: 7 }, {}, {}],
  })
  state.helper.frontapp = { ok: true, name: 'Windows Explorer', exe: 'explorer.exe', pid: 8 }
  expect(await getFrontmostAppInfo()).toMatchObject({ name: 'File Explorer', bundle: 'explorer.exe' })
})

// The warning belongs to a run of failures: it comes once, and a snapshot that succeeds in between
// lets the next failure warn again.
test('reports a failed snapshot once, and uses the last one for a while', async () => {
  const { runningApps, winDesktopSnapshot, state } = computer('win32')
  const apps = [{ name: 'Notes', exe: 'notes.exe', pid: 7 }]
  state.helper.runningapps = apps
  await runningApps()
  delete state.helper.runningapps
  // Five seconds on, the earlier list is still served although the helper no longer answers.
  state.now += 5000
  expect(await runningApps()).toEqual(['Notes'])
  // A maximum age of 0 accepts no earlier snapshot, so here the failure shows as null.
  expect(await winDesktopSnapshot(0)).toBeNull()
  // After another minute the old list has expired, and the result is empty.
  state.now += 60_000
  expect(await runningApps()).toEqual([])
  expect(warn).toHaveBeenCalledOnce()
  state.helper.runningapps = apps
  await winDesktopSnapshot(0)
  delete state.helper.runningapps
  await winDesktopSnapshot(0)
  expect(warn).toHaveBeenCalledTimes(2)
})

// An empty list is not kept: the clock stands still, yet the second call asks again and reaches
// the script.
test('a Mac lists its apps by the helper, or by a script when that finds none', async () => {
  const { runningApps, runningAppsDetailed, resolveOpenBrowser, state } = computer()
  state.helper.runningapps = []
  expect(await runningApps()).toEqual([])
  // The pid ends at the first colon, so " 7 : Time: 12" gives process 7 with the name "Time: 12".
  // Lines with no pid, a word for a pid or pid 0 are dropped.
  state.tools.osascript = '123:Safari\n:nobody\nx:y\n0:idle\n 7 : Time: 12\n\n'
  const byScript = [
    { name: 'Safari', pid: 123 },
    { name: 'Time: 12', pid: 7 },
  ]
  expect(await runningAppsDetailed()).toEqual(byScript)

  state.helper.runningapps = [{ name: ' Edge ', pid: 5, bundle: 'com.microsoft.edge' }, { name: 'x' }]
  // The list that the script gave is still cached, and `fresh` is what gets past it. The row
  // without a pid is then dropped and the spaces around "Edge" are trimmed.
  expect(await runningAppsDetailed()).toEqual(byScript)
  expect(await runningAppsDetailed({ fresh: true })).toEqual([
    { name: 'Edge', pid: 5, bundle: 'com.microsoft.edge' },
  ])
  // Notes is no browser, so the first running browser is taken, under its full name. Once Safari
  // is in front it wins, although Edge is the one listed as running.
  state.helper.frontapp = { ok: true, ...NOTES }
  expect(await resolveOpenBrowser()).toBe('Microsoft Edge')
  state.helper.frontapp = { ok: true, name: 'Safari', bundle: 'com.apple.Safari' }
  expect(await resolveOpenBrowser()).toBe('Safari')
})

// The clock doesn't move, so the second round of commands comes from `fresh` alone. Two fresh
// calls share nothing and start a read each. After them the activation order is read again, but
// the running apps come from the cache.
test('reads the apps once for callers that ask at the same time, but again for one that wants a fresh list', async () => {
  const { runningApps, runningAppsDetailed, userAppsByRecency, state } = computer()
  state.helper.runningapps = [{ name: 'Notes', pid: 7 }]
  state.tools.lsappinfo = 'ASN:0x0-0x1-"Notes":'
  expect(await Promise.all([runningApps(), runningApps()])).toEqual([['Notes'], ['Notes']])
  expect(await Promise.all([userAppsByRecency(), userAppsByRecency()])).toEqual([['Notes'], ['Notes']])
  expect(state.asked).toEqual(['runningapps', 'lsappinfo'])

  await Promise.all([runningAppsDetailed({ fresh: true }), runningAppsDetailed({ fresh: true })])
  await userAppsByRecency()
  expect(state.asked.slice(2)).toEqual(['runningapps', 'runningapps', 'lsappinfo'])
})

// The helper knows of Notes before either step, but the cached list is kept while Jarn comes to
// the front. When Notes does, it is missing from that list, and the next call reads again.
test('lists an app that has come to the front since the last read', async () => {
  const { getFrontmostAppInfo, runningApps, state } = computer()
  state.helper.runningapps = [{ name: 'Mail', pid: 8 }]
  await runningApps()
  state.helper.runningapps = [
    { name: 'Mail', pid: 8 },
    { name: 'Notes', pid: 7 },
  ]
  for (const [front, listed] of [
    [JARN, ['Mail']],
    [NOTES, ['Mail', 'Notes']],
  ] as const) {
    state.helper.frontapp = { ok: true, ...front }
    await getFrontmostAppInfo()
    expect(await runningApps()).toEqual(listed)
  }
})

// The first read starts before the fresh one and ends after it. Its caller still gets its own
// answer, Notes, but the cache keeps Mail, because a late answer of an earlier read would put
// older facts over newer ones.
test('doesn’t keep the apps of a slow read that began before the last one', async () => {
  const { runningAppsDetailed, runningApps, state } = computer()
  const slow = Promise.withResolvers<string>()
  state.helper.runningapps = slow.promise
  const first = runningApps()
  state.helper.runningapps = [{ name: 'Mail', pid: 8 }]
  await runningAppsDetailed({ fresh: true })
  slow.resolve(JSON.stringify([{ name: 'Notes', pid: 7 }]))
  expect(await first).toEqual(['Notes'])
  expect(await runningApps()).toEqual(['Mail'])
})
