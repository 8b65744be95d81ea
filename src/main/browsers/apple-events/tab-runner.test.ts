/*
 * Runs the tab runner on top of the actual script runner, with only the system's `run` faked, so
 * that argument passing, error classification and reply parsing are tested together. A fake reply
 * is the stdout or stderr of one run; a successful one holds the window id, the tab id and the
 * value, separated by tabs. The last cases hand the same runner to `waitPageReady` and use a faked
 * clock to check how long it waits.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { ToolResult } from '../../../platform/operating-system.ts'
import { createScriptRunner } from './osascript.ts'
import { frontTabScript } from './scripts/page.ts'
import { createTabRunner } from './tab-runner.ts'
import { waitPageReady } from './wait-page-ready.ts'

const SAFARI = { app: 'Safari', family: 'safari' } as const
/**
 * The ids match the `7\t2\t` that starts the replies below, so a parsed tab can be compared with
 * this one.
 */
const TAB = { ...SAFARI, windowId: 7, tabId: 2 }

const prints = (stdout: string): ToolResult => ({ code: 0, stdout, stderr: '' })
const fails = (stderr: string): ToolResult => ({ code: 1, stdout: '', stderr })

/**
 * `reply` is called again for each run, so a test can hand out a sequence or a rejection. `run` is
 * returned too, to show what was started.
 */
function setUp(reply: () => ToolResult | Promise<ToolResult>, isAllowed = true) {
  const run = vi.fn(async (_tool: string, _args: readonly string[]) => reply())
  return {
    run,
    ...createTabRunner(
      createScriptRunner({ name: 'darwin', run }, () => isAllowed),
      () => {},
    ),
  }
}

afterEach(() => vi.useRealTimers())

it.each([
  ['Executing JavaScript through AppleScript is turned off. (12)', 'js-off'],
  ['Not authorized to send Apple events to Safari. (-1743)', 'automation-denied'],
  ['AppleEvent timed out. (-1712)', 'timeout'],
  ['Can’t get window id 7.', 'no-tab'],
  ['Connection is invalid. (-609)', 'failed'],
])('classifies "%s" as %s, whatever the page script says', async (stderr, error) => {
  const { runInTab } = setUp(() => fails(stderr))
  expect(await runInTab(TAB, '"the lights are turned off"')).toMatchObject({ ok: false, error })
})

it('reports a killed run as a timeout, also when its output names another cause', async () => {
  // The run rejects here, whereas `fails` resolves with code 1. The text alone would point to
  // scripts being turned off, so `ETIMEDOUT` has to win over it.
  const killed = Object.assign(new Error('turned off'), { code: 'ETIMEDOUT', stderr: 'turned off' })
  expect(await setUp(() => Promise.reject(killed)).runInTab(TAB, '1')).toMatchObject({ error: 'timeout' })
})

it('passes the page script as an argument that cannot be read as an option', async () => {
  // Only the first two tabs separate fields: the one between `a` and `b` belongs to the value, and
  // the last newline is dropped.
  const { run, runInFrontTab } = setUp(() => prints('7\t2\ta\tb\n'))
  expect(await runInFrontTab(SAFARI, '-1')).toEqual({ ok: true, value: 'a\tb', tab: TAB })
  expect(run.mock.calls[0]![1]).toEqual(['-e', frontTabScript(SAFARI), '--', '-1'])
})

// In turn: one id is missing, the window id is zero, the window id is a fraction.
it.each(['7\tvalue', '0\t2\tvalue', '1.5\t2\tvalue'])('finds no front tab in the reply %j', async (reply) => {
  expect(await setUp(() => prints(reply)).runInFrontTab(SAFARI, '1')).toMatchObject({
    detail: 'no tab in the reply',
  })
})

it('runs nothing for an invalid tab, or while control of other apps is switched off', async () => {
  const [invalid, off] = [setUp(() => prints('')), setUp(() => prints(''), false)]
  // `pinnedTabScript` throws for such an id, and `runInTab` turns that into `no-tab` before
  // anything is run.
  expect(await invalid.runInTab({ ...TAB, tabId: 0.4 }, '1')).toMatchObject({ error: 'no-tab' })
  expect(await off.runInTab(TAB, '1')).toMatchObject({ error: 'unsupported' })
  expect([...invalid.run.mock.calls, ...off.run.mock.calls]).toEqual([])
})

const report = (ready: boolean, signature: string) => prints(`7\t2\t${JSON.stringify({ ready, signature })}`)

// The first case, by the clock: at 0 not ready, at 100 signature `a`, at 200 a failed probe that
// discards `a`, at 300 signature `b`, which at 500 has held for the required 200 ms.
it.each([
  ['settles', [report(false, 'a'), report(true, 'a'), fails('timeout'), report(true, 'b')], true, 500],
  ['keeps loading', [report(false, 'a')], false, 5000],
  ['takes no scripts', [fails('turned off')], false, 0],
])('waits for a page that %s', async (_, replies, ready, afterMs) => {
  vi.useFakeTimers({ now: 0 })
  // The last reply stays in the list and answers all further probes.
  const runner = setUp(() => (replies.length > 1 ? replies.shift()! : replies[0]!))
  // Awaiting the result here would hang, as the faked clock moves only once the next line runs the
  // timers.
  const waited = waitPageReady(runner, TAB).then((result) => [result, Date.now()])
  await vi.runAllTimersAsync()
  expect(await waited).toEqual([ready, afterMs])
})
