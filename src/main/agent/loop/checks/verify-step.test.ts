/*
 * Runs the verification of steps against fake probes and a fake clock, so that polling takes no
 * real time. The table tests pin how one check is read and which checks a step adds by itself; the
 * later ones cover the time limits, an abort and a clock that jumps. In the expected rows, pass is
 * true, false or null for unknown, and owner tells a check of the plan from one that the tool
 * added.
 */
import { expect, test, vi } from 'vitest'
import { loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import type { ToolReceipt } from '../tool-contract.ts'
import { blindProbe } from '../turn/loop.testing.ts'
import { closeTabsOf } from './close-tabs.ts'
import { ownChecks } from './own-checks.ts'
import type { TargetProbe } from './probe/target-probe.ts'
import { COLD_OPEN_VERIFY_MS, FIREFOX_VERIFY_CAP_MS, type VerifyContext, verifyStep } from './verify-step.ts'

const STARTED_AT = 100_000

/**
 * Builds a context whose clock starts at 0 and moves only when the code sleeps, so now()
 * afterwards tells how long a step was polled. The receipts start empty, so the receipt of a step
 * has to reach its checks through the argument of verifyStep. The sent prompt has a double space
 * and a capital on purpose: the session case matches it with "fix the login bug". Members in given
 * replace the defaults, including the clock.
 */
function contextOf(probe: Partial<TargetProbe>, given: Partial<VerifyContext> = {}): VerifyContext {
  let time = 0
  return {
    probe: {
      ...blindProbe,
      ...probe,
    },
    receipts: new Map(),
    artifacts: new Set(['a-123456-1']),
    startedAt: STARTED_AT,
    sent: 'Fix the  login bug',
    now: () => time,
    sleep: async (ms) => {
      time += ms
    },
    ...given,
  }
}

const front = (app: string, rest = {}) => ({ front: async () => ({ app, ...rest }) })
const file = (rest = {}) => ({ file: async () => ({ exists: true, ...rest }) })
/**
 * Sessions are live unless a case says otherwise. That decides the result for a prompt that does
 * not match: null for a live session, false for a dead one.
 */
const tail = (last_human: string, live = true) => ({ sessionTail: async () => ({ last_human, live }) })

// The second column packs a check as kind, target and value, divided by bars; the last column is
// the expected pass. Many rows come in pairs around a limit. A file written 800 ms before the
// start is within the slack of one second, and one written 2 s before is not. The three page rows
// share their screen text and differ in what the page holds and whether it was read whole.
test.each<[string, string, Partial<TargetProbe>, boolean | null]>([
  ['a handle in front', 'front_is|w1|', { isFront: async () => true }, true],
  ['a handle that cannot be read', 'front_is|w1|', front('Mail'), null],
  ['an app with another title', 'front_is|chrome|inbox', front('Google Chrome', { title: 'News' }), false],
  [
    'a page below the expected folder',
    'url_is|front|www.a.test/docs',
    front('Safari', { url: 'a.test/docs/x' }),
    true,
  ],
  [
    'a path with the same first letters',
    'url_is|front|a.test/docs',
    front('Safari', { url: 'a.test/docs2' }),
    false,
  ],
  ['a masked path segment', 'url_is||a.test/d/1AbC', front('Safari', { url: 'a.test/d/[redacted]' }), true],
  [
    "a missing tab, whatever the front's address",
    'url_is|t1|a.test',
    front('Safari', { url: 'a.test' }),
    null,
  ],
  [
    'a Firefox title with the site',
    'url_is||github.com',
    front('Firefox', { title: 'GitHub — Mozilla Firefox' }),
    true,
  ],
  [
    'a generic Firefox title',
    'url_is||mozilla.org',
    front('Firefox', { title: 'New Tab — Mozilla Firefox' }),
    null,
  ],
  ['a file written 800 ms early', 'file_is|~/a|changed', file({ mtime_ms: STARTED_AT - 800 }), true],
  ['a file written 2 s early', 'file_is|~/a|changed', file({ mtime_ms: STARTED_AT - 2000 }), false],
  ['a file too large to read', 'file_is|~/a|contains:x', file(), null],
  ['a file that is still there', 'file_is|~/a|gone', file(), false],
  ['text in the focused field', 'text_visible||hello  Ann', { fieldText: async () => 'Hello ann!' }, true],
  [
    'a text whose quotes and dash the app has changed',
    `text_visible||I'm late - "really"`,
    { text: async () => 'Mara\nI’m late – “really”' },
    true,
  ],
  ['other text on screen', 'text_visible||hello', { text: async () => 'Inbox' }, false],
  ...(
    [
      ['a text above the part of the page in sight', 'Basket: 1\nInbox', true, true],
      ['other text on the whole page', 'Inbox', true, false],
      ['other text on a part of the page', 'Inbox', false, null],
    ] as const
  ).map(([name, text, whole, pass]): [string, string, Partial<TargetProbe>, boolean | null] => [
    name,
    'text_visible||basket: 1',
    { text: async () => 'Inbox', pageText: async () => ({ text, whole }) },
    pass,
  ]),
  [
    'a long text of which the window shows only a part',
    `text_visible||${'word '.repeat(60)}`,
    { text: async () => 'word word' },
    null,
  ],
  ['a text that quotes an unknown output', 'text_visible||{{out:s1}}', { text: async () => 'Inbox' }, null],
  ['no such window', 'window_exists|Notes|', { windows: async () => [] }, false],
  ['a session with the prompt', 'session_got|s1|', tail('fix the login bug'), true],
  ['a busy session', 'session_got|s1|', tail('earlier'), null],
  ['a dead session', 'session_got|s1|', tail('earlier', false), false],
  ['a probe that throws', 'memory_has|m1|', { memory: () => Promise.reject(new Error('down')) }, null],
])('reads %s', async (_, spec, probe, pass) => {
  // Parts after the third are dropped, so a value in the table must not contain a bar itself.
  const [kind = '', target = '', value = ''] = spec.split('|')
  const rows = await verifyStep(
    loopStep('look', { done_when: [{ kind, target, value }] }),
    { ok: true },
    contextOf(probe),
  )
  // An array in toMatchObject must also agree in length, so this shows that the step adds no check
  // of its own to the plan's.
  expect(rows).toMatchObject([{ kind, target, owner: 'plan', pass }])
})

// These steps have no done_when, so the single row comes from the tool's own check. Between them
// the receipts give all three results: a send without a readback is unknown, a mismatch fails, and
// a verified handoff passes without a task state.
test.each<[LoopStep, Partial<ToolReceipt>, boolean | null]>([
  [loopStep('answer'), { artifact: 'a-123456-1' }, true],
  [loopStep('answer'), {}, false],
  [loopStep('service', { effect: 'send' }), {}, null],
  [loopStep('service', { effect: 'send' }), { data: { readback: 'mismatch' } }, false],
  [loopStep('guide'), { data: { task_state: 'none' } }, false],
  [loopStep('session', { action: 'start' }), { data: { handoff_verified: true } }, true],
])('decides a receipt check without polling (%#)', async (step, receipt, pass) => {
  const context = contextOf({})
  expect(await verifyStep(step, { ok: true, ...receipt }, context)).toMatchObject([{ owner: 'tool', pass }])
  // Only sleep moves this clock, so 0 means that there was no waiting, even after a null or a
  // false. A receipt does not change, and reading it again would give the same answer.
  expect(context.now()).toBe(0)
})

// In these rows a landing address on the target's site replaces the one that was asked for, while
// another host leaves the asked address to be checked. A receipt with link set gives no address
// check.
test.each([
  [{ url: 'https://www.a.test/home' }, ['https://www.a.test/home']],
  [{ url: 'https://login.test' }, ['https://a.test/x']],
  [{ link: true }, []],
])('an open with the receipt %j checks the addresses %j', (data, urls) => {
  const checks = ownChecks(loopStep('open', { target: 'https://a.test/x' }), { ok: true, data })
  expect(checks.map(({ value }) => value)).toEqual(urls)
})

// The same receipt, with a downloaded path, goes to both cases. The file is checked when waiting
// for the download was the last act, and not when a press came after it.
test.each([
  [
    [{ press: {} }, { wait_download: {} }],
    [{ kind: 'file_is', target: '/home/ada/tides.csv', value: 'exists' }],
  ],
  [[{ wait_download: {} }, { press: {} }], []],
])('a computer step that did %j checks %j', (acts, checks) => {
  const receipt = { ok: true, data: { downloadedPath: '/home/ada/tides.csv' } }
  expect(ownChecks(loopStep('computer', { input: { do: acts } }), receipt)).toEqual(checks)
})

// Both checks see the same wrong host, so the difference comes from the owner alone: readCheck
// turns the tool's false into null and leaves the plan's. The tool's rows come before the plan's,
// which the expected order relies on.
test("a wrong address leaves the tool's check unread and fails the plan's", async () => {
  const step = loopStep('open', {
    target: 'https://a.test',
    done_when: [{ kind: 'url_is', target: '', value: 'a.test' }],
  })
  const rows = await verifyStep(step, { ok: true }, contextOf(front('Safari', { url: 'login.test' })))
  expect(rows.map(({ pass }) => pass)).toEqual([null, false])
})

// Gmail runs inside Safari here, so the front app is Safari and a search for the name Gmail would
// not match it. The reported row must still say Gmail, the target that the plan wrote.
test('a check of a hosted app is read on its host and keeps its own target', async () => {
  const step = loopStep('look', { done_when: [{ kind: 'front_is', target: 'Gmail', value: '' }] })
  const receipt = { ok: true, data: { hosted: 'Gmail', app: 'Safari' } }
  expect(await verifyStep(step, receipt, contextOf(front('Safari')))).toMatchObject([
    { target: 'Gmail', pass: true },
  ])
})

// The fake file exists at the real path and nowhere else, so the plan's shorter path can pass only
// if the path from the receipt takes its place. The file's time equals the start, which would
// satisfy a check for a change too. The two rows are the tool's check and the plan's.
test("a plan's check of the file that its step wrote is read where the file really is", async () => {
  const real = '/home/ada/OneDrive/Documents/list.txt'
  const probe = { file: async (path: string) => ({ exists: path === real, mtime_ms: STARTED_AT }) }
  const step = loopStep('files', {
    action: 'write',
    target: '~/Documents/list',
    done_when: [{ kind: 'file_is', target: '~/Documents/list', value: 'exists' }],
  })
  const rows = await verifyStep(step, { ok: true, data: { path: real } }, contextOf(probe))
  expect(rows.map(({ pass }) => pass)).toEqual([true, true])
})

// Mail stays in front, so the check never passes and the clock shows the full limit. A cold start
// lengthens the limit, but a verify time of 0 still means no waiting, and Firefox has its own cap
// even when cold. The comparison is exact, so the last sleep must not run past the limit.
test.each([
  ['Notes', {}, 3000, 3000],
  ['Notes', { cold: true }, 3000, COLD_OPEN_VERIFY_MS],
  ['Notes', { cold: true }, 0, 0],
  ['Firefox', { cold: true }, 3000, FIREFOX_VERIFY_CAP_MS],
])('polls an open of %s with %j and a verify time of %i for %i ms', async (target, data, verifyMs, ms) => {
  const context = contextOf(front('Mail'), { verifyMs, pollMs: 500 })
  await verifyStep(loopStep('open', { target }), { ok: true, data }, context)
  expect(context.now()).toBe(ms)
})

test('stops polling once the check passes', async () => {
  // The first reading finds Mail and later ones find Notes. Exactly two calls prove both that a
  // failed reading is repeated and that a passed one is not.
  const read = vi.fn(async () => ({ app: 'Notes' })).mockResolvedValueOnce({ app: 'Mail' })
  const rows = await verifyStep(
    loopStep('open', { target: 'Notes' }),
    { ok: true },
    contextOf({ front: read }),
  )
  expect(rows[0]?.pass).toBe(true)
  expect(read).toHaveBeenCalledTimes(2)
})

test('an abort ends a sleep, and an aborted step reads nothing', async () => {
  const stop = new AbortController()
  // This promise never resolves, and creating it triggers the abort. The test can therefore finish
  // only if the abort itself ends the wait.
  const sleep = () => new Promise(() => stop.abort())
  const verify = () =>
    verifyStep(
      loopStep('open', { target: 'Notes' }),
      { ok: true },
      contextOf(front('Mail'), { signal: stop.signal, sleep }),
    )
  // The two calls share one signal, so their order matters. The first reads Mail once before the
  // abort and keeps that false; the second starts aborted and has nothing but null to report.
  expect(await verify()).toMatchObject([{ pass: false }])
  expect(await verify()).toMatchObject([{ pass: null }])
})

// Listed handles are trimmed and repeated ones merged, and the window w1 is left out, so three
// entries give one tab. One cmd+w stands for the step's target tab. Two of them give null, which
// is a different answer from an empty list.
test.each([
  [{ close_tabs: ['t2', ' t2', 'w1'] }, ['t2']],
  [{ do: [{ key: 'cmd+w' }] }, ['t1']],
  [{ do: [{ key: 'cmd+w' }, { key: 'cmd+w' }] }, null],
])('a computer step with %j closes the tabs %j', (input, tabs) => {
  expect(closeTabsOf(loopStep('computer', { target: 't1', input }))).toEqual(tabs)
})

// The first reading takes 60 seconds on the clock, as when a computer sleeps in the middle of it.
// If that time used up the limit, polling would end at Mail.
test('goes on reading a check after the computer stood still during a read', async () => {
  let time = 0
  const read = vi.fn(async () => ({ app: 'Notes' }))
  const readDuringPause = async () => {
    time += 60_000
    return { app: 'Mail' }
  }
  // The queued answers are used in order: the slow Mail, a quick Mail, then Notes from the
  // default. A pass therefore needs a third reading, well after the jump.
  read.mockImplementationOnce(readDuringPause).mockResolvedValueOnce({ app: 'Mail' })
  // Both members are replaced together, because the default sleep would move the context's own
  // time and not this one. Sleeping adds nothing here, so the jump is the only change of the
  // clock.
  const clock = { now: () => time, sleep: async () => {} }
  const rows = await verifyStep(
    loopStep('open', { target: 'Notes' }),
    { ok: true },
    contextOf({ front: read }, clock),
  )
  expect(rows[0]?.pass).toBe(true)
})
