/*
 * Passes failures to the reporting module and catches what comes out: `sent` holds requests to the
 * service, `analytics` the converted exceptions. The module keeps state from its start, so it is
 * loaded afresh before each test, and `start` has to run before a report can arrive anywhere.
 * `answer` decides how the fake service responds and may be replaced in mid-test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { AnalyticsException } from './analytics-exceptions.ts'
import type { ErrorEvent } from './error-event.ts'

let reports: typeof import('./error-reports.ts')
const analytics: AnalyticsException[] = []
const sent: { url: string; parts: [{ event_id: string }, { type: string }, ErrorEvent] }[] = []
let answer: () => Response
const fetchImpl = async (url: unknown, init?: RequestInit) => {
  // The body is three lines of JSON: the envelope's header, the item's header and the event.
  const lines = String(init?.body).split('\n')
  sent.push({
    url: String(url),
    parts: lines.map((line) => JSON.parse(line)) as (typeof sent)[number]['parts'],
  })
  return answer()
}

function start(dsn: string) {
  reports.initSentryMain({
    dsn,
    version: '1.2.3',
    packaged: true,
    contexts: { os: { name: 'macOS', version: '15.1' } },
    captureExceptionEvent: (exception) => void analytics.push(exception),
    fetchImpl,
  })
}

const DSN = 'https://public1@errors.test/sub/42'
/**
 * Recorded before the tests add their own, so that the cleanup can spare the listeners that were
 * already there.
 */
const listeners = {
  uncaught: process.listeners('uncaughtException'),
  rejected: process.listeners('unhandledRejection'),
}

beforeEach(async () => {
  vi.resetModules()
  reports = await import('./error-reports.ts')
  analytics.length = 0
  sent.length = 0
  answer = () => new Response('{}')
  // Vitest runs a function returned from `beforeEach` after the test. Without it, process
  // listeners of earlier module copies would pile up.
  return () => {
    for (const listener of process.listeners('uncaughtException')) {
      if (!listeners.uncaught.includes(listener)) process.off('uncaughtException', listener)
    }
    for (const listener of process.listeners('unhandledRejection')) {
      if (!listeners.rejected.includes(listener)) process.off('unhandledRejection', listener)
    }
  }
})

test('reports a failure to analytics when the service is not configured', () => {
  start('')
  function fail() {
    return new TypeError('no page at /Users/anna/x')
  }
  // The space in `exit reason` becomes an underscore, while `detail` is left out because its value
  // contains one.
  reports.reportError(fail(), {
    where: 'window.gone',
    level: 'warning',
    data: { exitCode: 5, detail: 'two words', 'exit reason': 'oom' },
  })
  expect(sent).toEqual([])
  expect(analytics).toEqual([
    {
      exceptionList: [
        {
          type: 'TypeError',
          value: 'no page at ~/[path-redacted]',
          mechanism: { type: 'generic', handled: true, synthetic: false },
          stacktrace: { type: 'raw', frames: expect.any(Array) },
        },
      ],
      level: 'warning',
      fingerprint: 'jarn:window.gone',
      tags: {
        jarn_data_exitCode: 5,
        jarn_data_exit_reason: 'oom',
        jarn_where: 'window.gone',
        exception_source: 'sentry_parallel',
      },
    },
  ])
  // The frames run from the oldest call to the newest, so the last is `fail`, where the error was
  // made.
  const frames = analytics[0]!.exceptionList[0]!.stacktrace!.frames
  expect(frames.at(-1)).toMatchObject({ function: 'fail', in_app: true, lineno: expect.any(Number) })
  expect(frames[0]).toMatchObject({ in_app: false })
  expect(reports.sentryEnabled()).toBe(false)
  expect(reports.describeSentryRuntime()).toBe(
    'sentry runtime OFF — no DSN resolved, nothing was loaded (expected on a build that ships without one)',
  )
})

test('sends each failure once, scrubbed, to the service and to analytics', () => {
  start(DSN)
  // A long unbroken text is replaced whole by its length, in the message, the tag and the
  // fingerprint alike.
  reports.reportError('x'.repeat(2000), 'p'.repeat(130))
  reports.reportError(new Error('broken'), '')
  // From the address, `public1` becomes the key, `42` the project, and the path before it, `sub`,
  // stays in front of `/api`.
  expect(sent[0]!.url).toMatch(/^https:\/\/errors\.test\/sub\/api\/42\/envelope\/\?.*sentry_key=public1/)
  const [header, item, event] = sent[0]!.parts
  expect([header.event_id, item]).toEqual([expect.stringMatching(/^[0-9a-f]{32}$/), { type: 'event' }])
  expect(event).toMatchObject({
    event_id: header.event_id,
    level: 'error',
    release: 'jarn-desktop@1.2.3',
    environment: 'production',
    message: '[redacted-2000-chars]',
    tags: { 'jarn.where': '[redacted-130-chars]', 'event.process': 'main' },
    fingerprint: ['jarn', '[redacted-130-chars]'],
    contexts: { os: { name: 'macOS', version: '15.1' } },
  })
  expect(sent[1]!.parts[2]).toMatchObject({
    tags: { 'jarn.where': 'unknown' },
    exception: { values: [{ type: 'Error', value: 'broken' }] },
  })
  expect(analytics.map(({ tags }) => [tags.jarn_process, tags.release])).toEqual([
    ['main', 'jarn-desktop@1.2.3'],
    ['main', 'jarn-desktop@1.2.3'],
  ])
  expect(reports.describeSentryRuntime()).toBe(
    'sentry runtime STARTED — reporting is live for jarn-desktop@1.2.3 (production)',
  )
})

test('sends a thrown non-error value as an exception', () => {
  start(DSN)
  // Unlike a string, which is sent as a message, a number becomes an exception with no frames.
  reports.reportError(404, 'a.place')
  expect(sent[0]!.parts[2].exception?.values).toMatchObject([{ value: '404', stacktrace: { frames: [] } }])
})

test('reports a page’s failure under the page’s name, and never throws', () => {
  start(DSN)
  const event: ErrorEvent = {
    message: 'silent microphone',
    user: { id: 7 },
    tags: { 'jarn.surface': 'notch' },
  }
  // The fragment contains a slash, so cutting the whole address at its last slash would give `b`,
  // not the page.
  reports.reportPageEvent(event, 'file:///Applications/Jarn.app/out/renderer/island.html?theme=dark#a/b')
  // `values` is a string and has no `forEach`, so scrubbing this event throws; the caller must not
  // notice, and nothing is sent.
  reports.reportPageEvent({ exception: { values: 'no list' } } as unknown as ErrorEvent, 'https://x.test/')
  expect(sent.map(({ parts }) => parts[2])).toMatchObject([
    { message: 'silent microphone', tags: { 'jarn.surface': 'notch', 'event.process': 'notch' } },
  ])
})

test('honours the service’s rate limit', async () => {
  vi.useFakeTimers()
  start(DSN)
  answer = () => new Response('', { status: 429, headers: { 'Retry-After': '30' } })
  const report = async () => {
    reports.reportError('failed', 'a.place')
    // Lets the answer arrive, so that the limit is known before the next report.
    await vi.advanceTimersByTimeAsync(0)
    return sent.length
  }
  expect([await report(), await report()]).toEqual([1, 1])
  // Moves only the clock and fires no timer: the limit has to end by the time itself, and it is
  // over at exactly 30 seconds.
  vi.setSystemTime(Date.now() + 30_000)
  expect(await report()).toBe(2)
  vi.useRealTimers()
})

test('reports a crash once, as a crash', () => {
  start('')
  reports.installPostHogCrashListeners()
  const added = process.listeners('uncaughtException').filter((one) => !listeners.uncaught.includes(one))
  expect(added).toHaveLength(1)
  // Emitting the event instead would also reach the listeners that were there before.
  added[0]!(new Error('crashed'), 'uncaughtException')
  expect(analytics).toMatchObject([{ level: 'fatal', exceptionList: [{ mechanism: { handled: false } }] }])
})

test('warns about an invalid address and reports to analytics only', () => {
  expect(reports.describeSentryRuntime()).toContain('NOT INITIALISED')
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  // This address has no key in front of the host, so the start fails, but analytics still gets the
  // report.
  start('https://errors.test/42')
  reports.reportError('failed', 'a.place')
  expect(told).toHaveBeenCalledWith(expect.stringContaining('error reporting did not start'))
  expect(analytics).toHaveLength(1)
  expect(reports.describeSentryRuntime()).toMatch(
    /^sentry runtime FAILED TO START — .*DISCARDED: Error: the address names/,
  )
  told.mockRestore()
})
