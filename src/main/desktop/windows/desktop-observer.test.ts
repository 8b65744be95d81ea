/*
 * Tests the desktop observer and its request validator without a real native helper. The
 * `observer` function builds a fake child process from in-memory streams: each JSON line the
 * observer writes to stdin is recorded, and the lines returned by the test's `answer` callback go
 * back over stdout. Tests then compare what callers received with what the fake helper was asked,
 * how many children were spawned and whether one was killed. The `may` switches can be changed in
 * the middle of a test, because the observer reads the permissions again for each request.
 */
import type { ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { createInterface } from 'node:readline'
import { PassThrough } from 'node:stream'
import { afterEach, expect, test, vi } from 'vitest'
import type { ObserveRequest } from '../../../shared/desktop/helper/streams.ts'
import { createDesktopObserver } from './desktop-observer.ts'
import { validateDesktopObserveRequest } from './observe-request.ts'

// One test below installs fake timers. Restoring the real ones after each test keeps them from
// leaking into the next.
afterEach(() => vi.useRealTimers())

const region = { x: 0, y: 0, width: 800, height: 600 }
/**
 * Without `timeoutMs`, so the default wait applies. The tests below add values at and just beyond
 * the limits, such as 15,000 and 15,001.
 */
const wait = { kind: 'wait_for_change', sinceVersion: 'v' }

test.each([
  { kind: 'windows' },
  { kind: 'tabs', app: 'Notes', pid: 7 },
  { kind: 'element', elementId: 'e', textRange: { location: 0, length: 16_000 } },
  { kind: 'ocr', region },
  { ...wait, timeoutMs: 15_000 },
])('accepts the request %j', (request) => {
  expect(validateDesktopObserveRequest(request)).toEqual(request)
})

test.each([
  [null, [], 'windows', { kind: 'sound' }],
  [
    { kind: 'windows', app: 'Notes' },
    { kind: 'tabs', app: ' ' },
    { kind: 'tabs', app: 'N'.repeat(121) },
  ],
  [
    { kind: 'terminal', pid: 0 },
    { kind: 'terminal', pid: 1.5 },
    { kind: 'terminal', timeoutMs: 500 },
  ],
  [{ kind: 'element' }, { kind: 'element', elementId: 'e', textRange: { location: 0, length: 1, to: 2 } }],
  [{ kind: 'ocr' }, { kind: 'ocr', region: { ...region, width: 9000 } }],
  [{ kind: 'ocr', region: { ...region, width: 8192, height: 8192 } }],
  [{ kind: 'wait_for_change' }, { ...wait, timeoutMs: 99 }, { ...wait, timeoutMs: 15_001 }],
])('rejects %j and similar', (...requests) => {
  // Each row groups bad requests around one rule, so a single title stands for several inputs.
  // Null is the validator's only sign of refusal; it does not throw.
  for (const request of requests.flat()) expect(validateDesktopObserveRequest(request)).toBeNull()
})

const result = { status: 'ok', observationId: 'o', observedAt: 5 }
type Asked = { id: string; request: ObserveRequest }

/** An observer over helpers that answer a request with lines. */
function observer(answer: (asked: Asked, child: ChildProcess) => unknown[]) {
  // Filled in the order in which lines reach the fake helper, so tests can check both the order
  // and that a refused request never arrived.
  const asked: Asked[] = []
  const children: ChildProcess[] = []
  // Returned by reference and read through the closures below, so a test switches a permission off
  // by assigning to it.
  const may = { control: true, capture: true }
  function spawn(): ChildProcess {
    const stdin = new PassThrough()
    const stdout = new PassThrough()
    // An event emitter with just the members used here: the two pipes, and a `kill` that records
    // its calls but emits no exit event.
    const child = Object.assign(new EventEmitter(), {
      stdin,
      stdout,
      kill: vi.fn(),
    }) as unknown as ChildProcess
    // Reads one request per line, as the observer ends each with a newline. The id has to be
    // echoed in a reply for the observer to accept it.
    createInterface(stdin).on('line', (line) => {
      const request = JSON.parse(line)
      asked.push(request)
      for (const reply of answer(request, child)) stdout.write(`${JSON.stringify(reply)}\n`)
    })
    children.push(child)
    return child
  }
  const { desktopObserve } = createDesktopObserver({
    os: { name: 'darwin', spawn },
    trackHelperChild: (child) => child,
    axBinaryPath: () => '/jarn-ax',
    axControlAllowed: () => may.control,
    screenCaptureAllowed: () => may.capture,
  })
  return { desktopObserve, asked, children, may }
}

// All five calls start before any answer arrives, so four are admitted and the fifth is refused at
// once. The noise line and the reply with a foreign id must not settle anything, and a version of
// 300 characters comes back cut to 200.
test('sends requests to one helper in order, and refuses a fifth concurrent one', async () => {
  const { desktopObserve, asked, children } = observer(({ id, request }) => [
    'noise',
    { id: 'another', result: { ...result, status: 'partial' } },
    { id, result: { ...result, data: request, partial: false, version: 'v'.repeat(300) } },
  ])
  const pids = [1, 2, 3, 4, 5]
  const answers = await Promise.all(pids.map((pid) => desktopObserve({ kind: 'tabs', pid })))
  expect(answers.map(({ status }) => status)).toEqual(['ok', 'ok', 'ok', 'ok', 'unavailable'])
  expect(answers[4]?.data).toEqual({ reason: 'observer-busy' })
  expect(answers[0]).toEqual({
    ...result,
    source: 'native-accessibility',
    partial: false,
    data: { kind: 'tabs', pid: 1 },
    version: 'v'.repeat(200),
  })
  // The helper echoes each request as data, so equal lists show that requests arrived in call
  // order and that each caller got its own answer.
  expect(asked.map(({ request }) => request)).toEqual(answers.slice(0, 4).map(({ data }) => data))
  expect(children).toHaveLength(1)
  // The places are free again once the earlier requests have settled, so this one is admitted.
  expect(await desktopObserve({ kind: 'windows' })).toMatchObject({ status: 'ok', partial: false })
})

// An observation id of 201 characters is one over the limit and fails the schema, but the helper
// stays alive. The exit during the second request fails that request, and the third starts a new
// helper. Hence two children for three requests.
test('rejects a malformed reply, and replaces a helper that exits', async () => {
  const replies = [{ ...result, observationId: 'o'.repeat(201) }, 'end', result]
  const { desktopObserve, children } = observer(({ id }, child) => {
    const reply = replies.shift()
    if (reply === 'end') child.emit('exit', 1, null)
    return [{ id, result: reply }]
  })
  const ask = () => desktopObserve({ kind: 'snapshot' })
  expect(await ask()).toMatchObject({ status: 'failed', data: { reason: 'invalid-native-response' } })
  expect(await ask()).toMatchObject({ status: 'failed', data: { reason: 'observation-failed' } })
  // This reply has neither `partial` nor `data`, so the defaults show: an answer counts as partial
  // unless it says otherwise.
  expect(await ask()).toMatchObject({ status: 'ok', partial: true, data: null })
  expect(children).toHaveLength(2)
})

// The limits are 7000 ms for ordinary requests, 3000 + 3000 for a wait with the default length and
// 15,000 + 3000 for the longest wait.
test.each([
  [{ kind: 'windows' }, 7000],
  [wait, 6000],
  [{ ...wait, timeoutMs: 15_000 }, 18_000],
])('kills a helper that does not answer %j after %i ms', async (request, limitMs) => {
  // Only these two are faked, so the streams and promises that carry the request keep running
  // normally.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { desktopObserve, children } = observer(() => [])
  const answer = desktopObserve(request)
  // Stops one millisecond short of the limit, to show that the helper isn't killed early.
  await vi.advanceTimersByTimeAsync(limitMs - 1)
  expect(children[0]?.kill).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(await answer).toMatchObject({ status: 'failed' })
  expect(children[0]?.kill).toHaveBeenCalled()
})

// Without screen capture, titles are blanked at every depth while application names and indexes
// stay, and text recognition is refused. Without accessibility control, everything is refused.
// Only the first request may reach the helper.
test('observes nothing that the user has switched off', async () => {
  const data = [{ app: 'Notes', title: 'Diary', tabs: [{ title: 'Diary', index: 0 }] }]
  const { desktopObserve, asked, may } = observer(({ id }) => [{ id, result: { ...result, data } }])
  may.capture = false
  expect((await desktopObserve({ kind: 'tabs' })).data).toEqual([
    { app: 'Notes', title: '', tabs: [{ title: '', index: 0 }] },
  ])
  expect(await desktopObserve({ kind: 'ocr', region })).toMatchObject({ status: 'unavailable' })
  may.control = false
  expect(await desktopObserve({ kind: 'tabs' })).toMatchObject({
    data: { reason: 'accessibility-unavailable' },
  })
  expect(asked).toHaveLength(1)
})
