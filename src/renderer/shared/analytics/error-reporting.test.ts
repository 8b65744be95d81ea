/*
 * Runs the page's error reporting through the preload client and the main process's handler,
 * joined by a test link, and checks what arrives at a mocked `reportPageEvent`. `openPage` builds
 * a new page and imports a new copy of the reporter, because the reporter keeps its start flag,
 * breadcrumbs and last report in module variables. The tests then call the reporter or dispatch
 * events on the page, and read `sent`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMessageLink } from '../../../main/ipc/message-link.testing.ts'
import { registerPageFailures } from '../../../main/reporting/analytics/page-failures.ts'
import { createIpcClient } from '../../../preload/client.ts'
import { diagnosticsMembers } from '../../../preload/diagnostics.ts'
import type * as ErrorReporting from './error-reporting.ts'

/**
 * `vi.mock` is moved above the imports, so the array that its factory closes over has to be moved
 * up with it.
 */
const { sent } = vi.hoisted(() => ({ sent: [] as [Record<string, unknown>, string][] }))
vi.mock('../../../main/logging/error-reports.ts', () => ({
  reportPageEvent: (event: Record<string, unknown>, address: string) => sent.push([event, address]),
}))

let page: EventTarget
let reporting: typeof ErrorReporting

async function openPage(enabled = true) {
  const link = createMessageLink()
  registerPageFailures(link.messages)
  const { page: linked, endpoint } = link.connectPage()
  linked.address = () => 'file:///island.html'
  page = Object.assign(new EventTarget(), {
    jarn: diagnosticsMembers(createIpcClient(endpoint)),
    jarnSentry: { enabled },
  })
  vi.stubGlobal('window', page)
  // Without the reset, the import would return the cached module. Its `started` flag would still
  // be set, and `initSentryRenderer` would return at once.
  vi.resetModules()
  reporting = await import('./error-reporting.ts')
}

beforeEach(async () => {
  sent.length = 0
  await openPage()
})
afterEach(() => vi.unstubAllGlobals())

const DEFAULTS = { level: 'error', extra: undefined }

test.each([
  [
    'a bare place',
    'mic.silent',
    'no sound',
    { ...DEFAULTS, message: 'no sound', fingerprint: ['jarn', 'mic.silent'] },
  ],
  ['no place', {}, 'no sound', { ...DEFAULTS, fingerprint: ['jarn', 'unknown'] }],
  [
    'a long place',
    'p'.repeat(200),
    'm'.repeat(5000),
    { message: 'm'.repeat(1024), fingerprint: ['jarn', 'p'.repeat(120)] },
  ],
  [
    'data',
    {
      where: 'mic',
      level: 'warning',
      data: { ms: 5, said: 'open my bank', a: { b: { c: { d: 1 } } } },
    } as const,
    new TypeError('not open'),
    {
      level: 'warning',
      extra: { ms: 5, a: { b: { c: '[nested]' } } },
      exception: { values: [{ type: 'TypeError', value: 'not open', mechanism: { handled: true } }] },
    },
  ],
])('reports a failure with %s', (_, context, error, expected) => {
  reporting.initSentryRenderer('notch')
  // The second start is ignored, so the tag expected below stays 'notch'.
  reporting.initSentryRenderer('update')
  reporting.reportError(error, context)
  expect(sent).toMatchObject([[{ ...expected, tags: { 'jarn.surface': 'notch' } }, 'file:///island.html']])
  const [[event]] = sent as [
    [{ exception: { values: { stacktrace: { frames: { filename: string }[] } }[] } }, string],
  ]
  // The last frame is taken as the failure site. A string has no stack, so the reporter captures
  // one that leaves out `reportError` and what it called, which puts this test's call last.
  expect(event.exception.values[0]?.stacktrace.frames.at(-1)?.filename).toContain('error-reporting.test.ts')
})

test('reports an uncaught error with its breadcrumbs', () => {
  reporting.initSentryRenderer('notch')
  reporting.addBreadcrumb('capture began', { where: 'mic' })
  const error = new Error('broken')
  // The three events share one error, so name, message and stack are equal and only the first is
  // sent within the quiet time. With the rejection below, that makes two reports.
  for (let n = 0; n < 3; n++) page.dispatchEvent(Object.assign(new Event('error'), { error }))
  page.dispatchEvent(Object.assign(new Event('unhandledrejection'), { reason: 'late' }))
  expect(sent).toHaveLength(2)
  expect(sent[1]?.[0]).toMatchObject({
    message: 'late',
    exception: { values: [{ mechanism: { handled: false } }] },
    breadcrumbs: [{ message: 'capture began', data: { where: 'mic' } }, { message: 'Error: broken' }],
  })
  // An uncaught failure has no `where`, so it gets no fingerprint, while a reported one without a
  // place is grouped under 'unknown'.
  expect(sent[1]?.[0]).not.toHaveProperty('fingerprint')
})

test.each([{ level: 'what I said' }, { message: { said: 'open my bank' } }, { breadcrumbs: 'none' }])(
  'the main process sends on no failure with %j',
  (wrong) => {
    const failure = { surface: 'notch', level: 'error', message: 'broken', breadcrumbs: [] }
    window.jarn.reportFailure({ ...failure, ...wrong } as never)
    // The valid failure shows that the way to the main process is open, so the one report counted
    // below means the wrong one was dropped.
    window.jarn.reportFailure(failure as never)
    expect(sent).toHaveLength(1)
  },
)

test('reports nothing before its start, when it is off, or when it can’t start', async () => {
  reporting.reportError('early', 'here')
  await openPage(false)
  reporting.initSentryRenderer('notch')
  reporting.reportError('off', 'here')
  await openPage()
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const error = new Error('no listeners')
  // The throw comes before `enabled` is set, so the later report is dropped and the page goes on.
  vi.spyOn(page, 'addEventListener').mockImplementation(() => {
    throw error
  })
  reporting.initSentryRenderer('notch')
  reporting.reportError('failed', 'here')
  // `openPage` does not empty `sent`, so this one check covers all three stages.
  expect(sent).toEqual([])
  expect(warn.mock.calls).toEqual([
    [
      "[jarn-sentry] renderer init FAILED on the 'notch' surface — error reporting is OFF for this window:",
      error,
    ],
  ])
})
