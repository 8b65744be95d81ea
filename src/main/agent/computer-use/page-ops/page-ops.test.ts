/*
 * Runs the page operations against a fake desktop and checks the answers, the input that was sent
 * and the app to which the run stays pinned. Tests change `screen` to move the focus or the front
 * app, and `runTool` plays the system's tools. `begin` opens a run and returns the guard that ties
 * an action to its observation; a test that skips it acts outside a run. Refusals are mostly
 * checked together with an empty `sent`, since a refusal that comes after the typing would be too
 * late.
 */
import { spawn } from 'node:child_process'
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { CHAT, fakeDesktop, NOTES, PASSWORD_FIELD } from '../executor/desktop.testing.ts'
import { verifyTarget } from './coach-reads.ts'
import { createQuickTransfer } from './quick-transfer.ts'

/** Starts a process that prints the text and exits. */
const printing = (text: string) => spawn(process.execPath, ['-e', 'console.log(process.argv[1])', text])

describe('a page’s typing', () => {
  it('holds a final Return before it types, while a step is open', async () => {
    const { forPages, begin, sent } = fakeDesktop()
    await begin()
    expect(await forPages.inputType('hello\n')).toMatchObject({ ok: false, danger: 'publish' })
    expect(sent).toEqual([])
  })

  it('holds a Return that it presses as a key', async () => {
    const { forPages, begin, sent } = fakeDesktop()
    await begin()
    expect(await forPages.inputKey('Return')).toMatchObject({ ok: false, danger: 'publish' })
    expect(sent).toEqual([])
  })

  it('lifts the stop of an earlier ask, but not that of the current run', async () => {
    const { forPages, desktop, begin } = fakeDesktop()
    const rearm = vi.spyOn(desktop.input, 'rearmSynthInput')
    await forPages.inputType('ls')
    // One call is expected both times. The first typing, outside a run, rearms the input, and the
    // second, within the run, must leave the count at one.
    expect(rearm).toHaveBeenCalledOnce()
    await begin()
    await forPages.inputType('ls')
    expect(rearm).toHaveBeenCalledOnce()
  })

  it('stays out of a password field', async () => {
    const { forPages, screen, sent } = fakeDesktop()
    screen.focus = PASSWORD_FIELD
    expect(await forPages.inputType('secret')).toMatchObject({ ok: false })
    expect(sent).toEqual([])
  })

  it('types key by key when the paste never began', async () => {
    const { forPages, screen, sent } = fakeDesktop()
    // Only the paste fails; for other lines `undefined` lets the input succeed. `sent` lists
    // attempts, so the failed paste appears in it ahead of the typed text.
    screen.onInput = (line) => (line.startsWith('paste') ? { ok: false, error: 'paste-failed' } : undefined)
    expect(await forPages.inputType('ls\n')).toEqual({ ok: true })
    expect(sent).toEqual(['paste ls', 'type ls', 'key Return'])
  })

  it('presses no Return in an app that came to the front during the paste', async () => {
    const { forPages, screen, sent } = fakeDesktop()
    // Notes comes forward as soon as the paste is sent. `void` makes the callback return
    // undefined, so the paste itself succeeds and only the second look at the front app can stop
    // the Return.
    screen.onInput = () => void Object.assign(screen, { front: NOTES })
    expect(await forPages.inputType('ls\n')).toMatchObject({ ok: false })
    expect(sent).toEqual(['paste ls'])
  })
})

it.each([
  ['the observed app', CHAT.pid, true, undefined],
  ['another app than the observed one', NOTES.pid, true, /not the one observed/],
  [
    'an app that the run did not choose',
    NOTES.pid,
    false,
    /^task-focus: Notes is not an app this task chose/,
  ],
])('judges a menu press in %s', async (_name, pid, isObserved, error) => {
  const { act, begin, sent } = fakeDesktop()
  const guard = await begin()
  // Spreading `false` adds no fields, so the third row sends no observation. It thus passes the
  // comparison with the observed app and is refused by the check of the apps that the task chose.
  const result = await act.menuPress({ pid, path: ['File', 'New'], ...(isObserved && guard) })
  expect([result.error, sent]).toEqual(
    error ? [expect.stringMatching(error), []] : [undefined, ['menu File>New']],
  )
})

describe('opening an app', () => {
  it.each([
    [false, 'Notes'],
    [true, undefined],
  ])('pins it unless the run ended meanwhile (%s)', async (ends, pinned) => {
    const { act, forPages, begin, run, runTool, screen } = fakeDesktop()
    await begin()
    // Stands for the system opening the app. In the second row the run ends in the middle of that,
    // after the epoch was read and before it is compared.
    runTool.mockImplementation(async () => {
      if (ends) await act.taskFocusPin({ end: true })
      screen.front = NOTES
      return { code: 0, stdout: '', stderr: '' }
    })
    // The open succeeds in both rows. Only the pin differs, as the end of the run does not undo an
    // app that is already open.
    expect(await forPages.openApp('Notes')).toMatchObject({ ok: true, ready: true })
    expect(run.pin.snapshot().pinned?.name).toBe(pinned)
  })

  it.each([
    ['darwin', '/tmp/evil.app', /^not-an-app-name/],
    ['win32', 'C:/Users/ada/setup.exe', /^executable/],
    ['win32', '//server/share/notes.txt', /^network-share/],
  ] as const)('on %s refuses %s', async (system, name, error) => {
    const { forPages, runTool } = fakeDesktop(system)
    expect((await forPages.openApp(name)).error).toMatch(error)
    // Other tools may run while a name is looked up, so only calls to `open` are ruled out.
    expect(runTool.mock.calls.filter(([tool]) => tool.endsWith('/open'))).toEqual([])
  })
})

it('lets an observed run type in an app that it activated, but only after a new observation', async () => {
  const { act, begin, observe, runTool, screen, sent } = fakeDesktop()
  const guard = await begin()
  // The activation brings Notes forward, so the guard taken while Chat was in front no longer
  // describes the screen.
  runTool.mockImplementation(async () => {
    screen.front = NOTES
    return { code: 0, stdout: '', stderr: '' }
  })
  expect(await act.activateApp({ ...guard, name: 'notes' })).toEqual({
    ok: true,
    app: 'Notes',
    bundle: NOTES.bundle,
  })
  // The old guard is refused and a fresh observation is accepted. `sent` holds only "milk", which
  // shows that "early" never reached the app.
  expect(await act.execAction({ ...guard, action: 'type', text: 'early' })).toMatchObject({ ok: false })
  await act.execAction({ ...(await observe()), action: 'type', text: 'milk' })
  expect(sent).toEqual(['type milk'])
})

it.each([
  ['Notes', 'nothing', true],
  ['Notes', 'Chat', false],
  ['Chat', 'Notes', true],
])('after a frame without a window, activates %s when %s has come forward: %s', async (name, front, ok) => {
  const { act, begin, runTool, screen } = fakeDesktop()
  // "nothing" names no app, so the search fails and the front app stays as it was.
  const bringForward = (app: string) => {
    screen.front = [CHAT, NOTES].find((each) => each.name === app) ?? screen.front
  }
  // Set before `begin`, so that the run's first observation is made with Maps in front, an app
  // that is neither of the two to be activated.
  screen.front = { ...CHAT, name: 'Maps', bundle: 'test.maps' }
  const guard = await begin()
  bringForward(front)
  // The tool brings the requested app forward whenever it runs, so the failure in the second row
  // does not come from a tool that had no effect.
  runTool.mockImplementation(async () => {
    bringForward(name)
    return { code: 0, stdout: '', stderr: '' }
  })
  expect(await act.activateApp({ ...guard, name })).toMatchObject({ ok })
})

it.each([
  [{ ok: true, role: 'AXGroup', label: 'Save As…' }, true, 'label-match'],
  [{ ok: true, role: 'AXGroup', label: '' }, false, 'decorative:AXGroup'],
  [{ ok: true, role: 'AXButton', label: 'Open' }, true, 'element-present'],
  [{ ok: false }, false, 'nothing-at-point'],
  [{}, false, 'error'],
])('checks the coach’s target against the hit %j', async (reply, confirmed, reason) => {
  const { desktop } = fakeDesktop()
  // The reply passes through as text, so the parsing is tested too. The last two rows differ only
  // in `ok`: false means an empty spot, and a missing one means a broken reply.
  Object.assign(desktop.helper, { runHelper: async () => ({ stdout: JSON.stringify(reply) }) })
  expect(await verifyTarget(desktop, { x: 0, y: 0, w: 9, h: 9 }, 'save')).toMatchObject({
    ok: true,
    confirmed,
    reason,
  })
})

// The last line of the helper decides the result. If the process exits without one, the transfer
// may or may not have gone through, so the message calls the delivery unverified and does not
// claim a failure to send.
it.each([
  [[{ ok: true, message: 'Sent.' }], { ok: true, message: 'Sent.' }],
  [[], { ok: false, message: expect.stringContaining('delivery is unverified') }],
  [[{ ok: false, error: 'unknown-command' }], { ok: false, message: 'This transfer is unavailable here.' }],
])('relays a transfer that ends with the lines %j', async (ending, result) => {
  const lines = [
    { event: 'work-activity', value: 'thinking' },
    { event: 'work-activity', value: 'typing' },
    ...ending,
  ]
  // A loaded machine may start the helper's process only after the transfer's time limit.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Registered as a cleanup, so real timers return even when an expectation fails.
  onTestFinished(() => void vi.useRealTimers())
  const showActivity = vi.fn()
  // A real process prints the lines, so they arrive through an actual output stream as they would
  // from the helper.
  const transfer = createQuickTransfer({
    os: { name: 'darwin', spawn: () => printing(lines.map((line) => JSON.stringify(line)).join('\n')) },
    helper: { axBinaryPath: () => '/helper', trackHelperChild: (child) => child },
    axControlAllowed: () => true,
    showActivity,
    showActionCompanion() {},
  })
  expect(await transfer.quickCopyToSelf()).toMatchObject(result)
  // Of the two activities only "typing" is shown. The filter drops empty arguments, so calls that
  // show no activity are left open by this test.
  expect(showActivity.mock.calls.flat().filter(Boolean)).toEqual(['typing'])
})

it('leaves the run in its app when the user opens a link from one of Jarn’s pages', async () => {
  const { forPages, desktop, begin, run } = fakeDesktop()
  const openExternalUrl = vi.fn(async () => ({ ok: true, app: 'Safari' }))
  Object.assign(desktop.apps, { openExternalUrl })
  await begin()
  expect(await forPages.openLink({ url: 'mailbox', appName: 'Terminal' })).toMatchObject({ ok: true })
  // The address must be the only argument: "Terminal" from the request is not passed on.
  expect(openExternalUrl).toHaveBeenCalledExactlyOnceWith('mailbox')
  // The reply names Safari, yet the pin stays on Chat, as a link that the user clicked does not
  // move the run.
  expect(run.pin.snapshot().pinned).toMatchObject({ name: 'Chat' })
})
