/*
 * Runs the focus code against a simulated Mac, where `mac.person` acts as the user and the helper
 * does the reading and typing. The front application reads are built once and shared, and each
 * test starts with Notes in front and Chat behind it. The tests go from plain reads, through the
 * daemon, to the guards that refuse input after a switch and the controller that sends an
 * intruding application back. Changes on the simulated desktop arrive asynchronously, so the tests
 * poll for them with `soon`.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { macForTests } from '../../../../practice/mac/mac.testing.ts'
import { soon } from '../../../../tests/soon.testing.ts'
import type { ToolOptions } from '../../../platform/operating-system.ts'
import { createHelperChildren } from '../helper/helper-children.ts'
import { inputOnMac } from '../input/input-on-mac.testing.ts'
import { ComputerFocusGuard } from './computer-focus-guard.ts'
import { createDaemonFocusReads } from './daemon-focus-reads.ts'
import { enforceTaskFocus } from './enforce-task-focus.ts'
import { FocusCache } from './focus-cache.ts'
import { FocusGuardController, spawnHelper } from './focus-guard.ts'
import { createFocusOwner } from './focus-owner.ts'
import { readFocusState } from './focus-state.ts'
import { createFrontApps, type FrontApps } from './frontmost.ts'
import { TaskFocusPin } from './task-focus-pin.ts'

const mac = macForTests()
let input: Awaited<ReturnType<typeof inputOnMac>>
let apps: FrontApps

beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  input = await inputOnMac(mac)
  const os = {
    name: 'darwin' as const,
    // Tools that would run as processes on a real Mac are answered by the simulated one, so the
    // test doesn't depend on the host system.
    run: (tool: string, args: readonly string[], { input: text = '' }: ToolOptions = {}) =>
      mac.person.call('runTool', { tool, args: [...args], input: text }),
  }
  apps = createFrontApps({
    ...input,
    os,
    isJarnApp: (name) => name === 'Jarn',
    listWindows: () => input.runHelper(['listwindows']).then(({ stdout }) => JSON.parse(stdout)),
    cachedAppVersion: () => '',
  })
})
beforeEach(async () => {
  // The order matters: Notes is opened last and so ends up in front, with Chat as the application
  // used before it. The recency test relies on this.
  for (const name of ['Chat', 'Notes']) await mac.person.call('openApp', { name })
})

const front = async () => (await apps.getFrontmostAppInfo({ quiet: true })).name

/** Switches apps as a person does, by the dock icon. */
async function goTo(app: string) {
  // Finds the icon by its label and clicks 20 pixels inside its top left corner. A real click is
  // what sets this apart from `openApp`, which brings an application forward without the user's
  // input.
  const script = `(({ x, y }) => ({ x: x + 20, y: y + 20 }))(document.querySelector('#dock [aria-label=${app}]').getBoundingClientRect())`
  await mac.person.call('click', (await mac.person.call('run', { script })) as { x: number; y: number })
  // Waits until the front read itself reports the switch, since the click returns before that is
  // certain.
  await soon.passes(async () => expect(await front()).toBe(app))
}

test('reads the front app, the running apps and the user’s last app', async () => {
  expect(await apps.getFrontmostAppInfo({ quiet: true })).toEqual({
    name: 'Notes',
    bundle: 'practice.notes',
    appKey: '',
  })
  expect(await apps.runningApps()).toEqual(expect.arrayContaining(['Notes', 'Chat']))
  expect((await apps.userAppsByRecency()).slice(0, 2)).toEqual(['Notes', 'Chat'])
  expect(await apps.resolveUserFrontmostApp()).toMatchObject({ name: 'Notes', source: 'snapshot' })
})

test('reads the same from one answer of the Windows helper', async () => {
  const runHelper = async (args: readonly string[]) => {
    const { stdout } = await mac.run([...args], { environment: { JARN_SYSTEM: 'win32' } })
    return { stdout, stderr: '' }
  }
  // Every tool call is rejected, so the answers can come from the helper alone, which is told to
  // behave as on Windows.
  const { getFrontmostAppInfo, runningApps } = createFrontApps({
    os: { name: 'win32', run: () => Promise.reject(new Error('no such tool')) },
    runHelper,
    isJarnApp: () => false,
    listWindows: async () => ({ windows: [] }),
    cachedAppVersion: () => '',
  })
  expect(await getFrontmostAppInfo({ quiet: true })).toMatchObject({ name: 'Notes', bundle: 'notes.exe' })
  expect((await runningApps()).slice(0, 2)).toEqual(['Notes', 'Chat'])
})

test('reads the focus through the daemon without a new process', async () => {
  const reads = createDaemonFocusReads({ ...input, ...createFocusOwner(), selfPid: process.pid })
  const app = { name: 'Notes', bundle: 'practice.notes' }
  expect(await reads.frontmost()).toEqual(app)
  const { windows } = await mac.ask(['listwindows'])
  // Takes the first listed window as that of Notes, which the setup has just brought to the front.
  const { pid, id: windowId, x, y, w, h } = windows[0]
  expect(await reads.windowOwner(app)).toEqual({ pid, windowId })
  expect(await reads.windowOwner({ name: 'Nothing', bundle: '' })).toBeNull()
  // The middle of the window is tested, away from edges that a neighbouring window could share.
  expect(await reads.hitTest({ x: x + w / 2, y: y + h / 2 })).toMatchObject({ pid })
  expect(await reads.focused()).toMatchObject({ editable: true })
})

test('types nowhere once the user has switched to another app', async () => {
  const idle = () => ({ source: 'none', idleMs: -1 }) as const
  const guard = new ComputerFocusGuard({ idle, now: Date.now })
  const cache = new FocusCache({ enabled: () => true, store: () => null })
  const { focusOwnerWindow, isSpaceSwitchPending } = createFocusOwner()
  const readFocus = () =>
    readFocusState({
      isSpaceSwitchPending,
      guard,
      ...cache.read({
        frontmost: () => apps.getFrontmostAppInfo({ quiet: true }),
        async windowOwner(app) {
          const { windows, titles } = await mac.ask(['listwindows', '--no-ax-probe'])
          return focusOwnerWindow(windows, app, process.pid, titles)
        },
      }),
      isJarn: ({ name }) => name === 'Jarn',
      handOff: async () => null,
      pause: async () => {},
      log: () => {},
    })
  const pin = new TaskFocusPin()
  pin.arm('write the shopping list')

  /** Types as a run does: only what both guards allow. */
  async function type(text: string) {
    // The second guard is asked only when the first returns null. The first compares the window in
    // focus with the one last observed, the second compares the front application with the task's
    // own.
    const refusal =
      (await guard.check('look', async () => (await readFocus()).owner)) ??
      (await enforceTaskFocus({
        pin,
        textInput: true,
        guarded: true,
        frontmost: () => apps.getFrontmostAppInfo({ quiet: true }),
        // Bringing the pinned application back does nothing here, so the wrong application stays
        // in front and the guard has to refuse.
        activate: async () => {},
        isJarn: () => false,
        wait: async () => {},
        once: {},
        log: () => {},
      }))
    if (!refusal) await input.runHelper(['typeraw', text])
    return refusal
  }
  // Searches the dumps of all running applications, so text that landed in the wrong one is found
  // too.
  const isShown = async (text: string) => {
    const windows = await Promise.all(
      (await apps.runningAppsDetailed()).map(({ pid }) => mac.run(['dump', `--pid=${pid}`])),
    )
    return windows.some(({ stdout }) => stdout.includes(text))
  }

  const seen = await readFocus()
  expect(seen).toMatchObject({ name: 'Notes', bundle: 'practice.notes' })
  // Ties the 'look' observation to the window of Notes. The later check is measured against it,
  // and the pin learns the same application as the task's own.
  guard.recordObservation('look', seen.owner!)
  pin.observe({ name: 'Notes', bundle: 'practice.notes' })
  expect(await type('Twelve eggs')).toBeNull()
  expect(await isShown('Twelve eggs')).toBe(true)

  await goTo('Chat')
  // The observation still names the window of Notes while Chat has the focus, so the first guard
  // refuses.
  expect(await type('and some milk')).toMatchObject({ ok: false, refusal: 'wrong-window' })
  expect(await isShown('some milk')).toBe(false)
  // Even a new observation of the chat does not allow the task's text there.
  guard.recordObservation('look', (await readFocus()).owner!)
  // The observation now matches the chat window, which satisfies the first guard. The refusal
  // comes from the pin, which still holds Notes.
  expect(await type('and some milk')).toMatchObject({
    ok: false,
    error: expect.stringContaining('not chosen'),
  })
  expect(await isShown('some milk')).toBe(false)
  // Shows that only the guards blocked it.
  await input.runHelper(['typeraw', 'and some milk'])
  expect(await isShown('some milk')).toBe(true)
})

test('sends back an app that keeps coming forward during a task, but not one that the user chose', async () => {
  const children = createHelperChildren()
  const guard = new FocusGuardController({
    spawn: () => spawnHelper({ ...input, ...children }),
    selfPids: () => [process.pid],
  })
  // Registered before arming, so that the helper is also stopped when an expectation fails midway.
  mac.atEnd(() => guard.stop())
  const events: string[] = []
  guard.onEvent(({ event }) => events.push(event))
  // Waits for an exact total since the start, not for one more event. A surplus event of the same
  // kind therefore fails the test too.
  const told = (event: string, times = 1) =>
    soon.passes(() => expect(events.filter((each) => each === event)).toHaveLength(times))

  guard.arm('run')
  // Chat must not come forward before the helper has confirmed that it is armed, or the first
  // `refront` could be missed.
  await told('armed')
  for (const times of [1, 2, 3]) {
    // No click precedes this, so the guard treats it as an intrusion and puts Notes back, all
    // three times.
    await mac.person.call('openApp', { name: 'Chat' })
    await told('refront', times)
    expect(await front()).toBe('Notes')
  }
  // The same switch made by a click on the dock counts as the user's choice and is left alone.
  await goTo('Chat')
  await told('accept')
  expect(await front()).toBe('Chat')

  // Announces a raise that is intended. Notes then comes forward without a click, as Chat did in
  // the loop, but is accepted.
  guard.intendedRaise(0, 60_000)
  await mac.person.call('openApp', { name: 'Notes' })
  await told('accept', 2)
  expect(await front()).toBe('Notes')
  guard.stop()
})
