/*
 * Drives problem reports from a page's client through the message channels to a test service and
 * checks what arrives there; the later tests call the content and trimming functions directly.
 * openIsland wires up a page with its own account. The shared variables details and deviceId steer
 * what the page and the device answer, while asked and shown record what was requested and
 * displayed. Recorded events outlast a test, which is why the clock moves on between tests.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { serviceForTests } from '../../../../practice/service/service.testing.ts'
import { createIpcClient } from '../../../preload/client.ts'
import { diagnosticsMembers } from '../../../preload/diagnostics.ts'
import { DIAG_TAG } from '../../../shared/diag/diag.ts'
import type { AskDetail } from '../../../shared/ipc/diagnostics.ts'
import { configOf, createTestClient, PASSWORD } from '../../account/client.testing.ts'
import { createMessageLink } from '../../ipc/message-link.testing.ts'
import { reportError } from '../../logging/error-reports.ts'
import { scrubDiagLine } from '../../telemetry/diag/events.ts'
import type { DiagEvent } from '../../telemetry/diag/scrub-event.ts'
import { type DiagReport, fitDiagReport } from './body.ts'
import { DIAG_BUNDLE_TTL_MS, pruneDiagBundles } from './bundles.ts'
import { applyIncludes, attachDetails, contentItemsFor } from './contents.ts'
import { configureDiagReporting } from './ops.ts'

// Keeps error reports from going out and lets a test count them.
vi.mock('../../logging/error-reports.ts', () => ({ reportError: vi.fn() }))

const service = serviceForTests()
const log = vi.spyOn(console, 'log').mockImplementation(() => {})
/**
 * Built from local date parts and formatted as clockTime does it, so the expected labels hold in
 * any time zone.
 */
const at = new Date(2026, 2, 1, 15, 5).getTime()
const time = new Date(at).toLocaleTimeString('en-US', { hour: 'numeric', minute: '2-digit' })

/**
 * By default an ask has just its text, since empty lists yield no items.
 */
const detail = (askId: string, more: Partial<AskDetail> = {}): AskDetail => ({
  askId,
  at,
  source: 'voice',
  askText: 'open my notes',
  spoken: [],
  frontmostByTurn: [],
  trace: [],
  ...more,
})
/**
 * Has content for each kind of item, and a password in two forms: inside a text, and under a key
 * that names it.
 */
const rich = detail('a', {
  source: 'typed',
  spoken: [{ kind: 'answer', text: 'Here.', viaRealtime: false }],
  frontmostByTurn: ['Notes', 'Safari'],
  trace: [{ type: 'password: hunter2hunter', password: 'hunter2' }],
  routeReason: 'notes',
  context: { frontmost: 'Notes' },
  screenshot: 'data:image/jpeg;base64,AAAA',
})

let deviceId: () => Promise<string>
/**
 * The page's answer to a request for details. It is unknown so that a test can return malformed
 * data.
 */
let details: unknown
let asked: unknown[]
let shown: string[]
let now = Date.now()

/** The island's page, and the account that it is signed in to. */
function openIsland(port = service.port, own: { logs: string; serviceSettings?: string } = { logs: '' }) {
  const { messages, connectPage } = createMessageLink()
  const { page, endpoint } = connectPage()
  const jarn = diagnosticsMembers(createIpcClient(endpoint))
  // Records the requested asks, so a test can tell whether and how often details were fetched.
  jarn.onDiagCollect((askIds) => {
    asked.push(askIds)
    return details
  })
  // The account uses the working service even when port differs, so a test can break the sending
  // of reports alone.
  const { auth } = createTestClient(service.port)
  configureDiagReporting({
    messages,
    config: { ...configOf(port), serviceSettings: own.serviceSettings },
    platform: {
      application: { version: '1.2.3', packaged: false, paths: { logs: own.logs } },
      os: { name: 'darwin', version: '15.1', showInFolder: async (path: string) => void shown.push(path) },
      screen: { displays: () => [{}, {}] },
    } as never,
    getCharacterWindow: () => ({ page, isDestroyed: () => false }),
    getCurrentSession: () => auth.getCurrentSession(),
    // Reads the variable at each call, so a test can replace deviceId after the island is open.
    getDeviceId: () => deviceId(),
  })
  return { jarn, auth }
}

/**
 * Feeds a tagged log line to scrubDiagLine, after which the event turns up in bundles.
 */
const emit = (event: object) => scrubDiagLine(`${DIAG_TAG} ${JSON.stringify(event)}`)

beforeEach(() => {
  deviceId = async () => 'device-1'
  details = { a: rich }
  asked = []
  shown = []
  log.mockClear()
  // Advances the clock, so that each test sees only its own events.
  now += 3_600_000
  // Just Date is faked, so timeouts and network calls keep running.
  vi.useFakeTimers({ toFake: ['Date'], now })
  return () => vi.useRealTimers()
})

// Three events are recorded and two are sent, because ask.outcome is not an uploadable kind. For
// the times 1000 and 4200 the median is the lower one, as ceil(2 * 0.5) - 1 is index 0.
test('previews a report and sends the selected items', async () => {
  emit({ e: 'ask.end', id: 'a', outcome: 'done', wallMs: 4200, turns: 2, flags: ['slow'] })
  emit({ e: 'ask.outcome', id: 'a', outcome: 'done' })
  emit({ e: 'ask.end', id: 'b', outcome: 'done', wallMs: 1000, turns: 1, flags: [] })
  const { jarn, auth } = openIsland()
  const preview = await jarn.prepareDiagReport()
  // The flags of b are empty, so its details are not requested.
  expect(asked).toEqual([['a']])
  expect(preview).toMatchObject({
    summary:
      'Jarn 1.2.3 (dev) on darwin 15.1. 2 asks in the last 30 minutes, median 1.0 s, slowest 4.2 s, 1 flagged, 3 events.',
    events: 3,
    windowMinutes: 30,
  })

  // Signing up gives the next preview a user id, which adds the sentence about the account.
  await auth.signUpWithPassword('ada@example.com', PASSWORD)
  const { summary, contents } = await jarn.prepareDiagReport()
  expect(summary).toMatch(/3 events\. Sent signed in, so it is linked to your account\.$/)
  // Takes the items that are ticked by default, so the screenshot stays out and the correction
  // goes in.
  const include = contents.filter(({ defaultOn }) => defaultOn).map(({ id }) => id)
  const result = await jarn.submitDiagReport({ note: ' slow today ', userSaidInstead: 'my notes', include })
  expect(result).toEqual({
    ok: true,
    status: 200,
    events: 2,
    bytes: expect.any(Number),
    id: expect.any(String),
    expiresAt: expect.stringMatching(/Z$/),
  })
  const [sent] = await service.control.records({ kind: 'report' })
  const session = await auth.getCurrentSession()
  expect(sent).toMatchObject({ person: session?.user.id, name: 'slow today' })
  // The order is that in which assembleReport sets the fields. distinctId is absent here, as JSON
  // leaves out undefined values.
  expect(Object.keys(sent!.body)).toEqual(
    'kind version generatedAt windowMinutes tier app summary note userSaidInstead events authUserId deviceId'.split(
      ' ',
    ),
  )
  expect(sent?.body).toMatchObject({
    tier: 1,
    app: { version: '1.2.3', build: 'dev', os: 'darwin 15.1', displays: 2 },
    userSaidInstead: 'my notes',
    events: [
      {
        id: 'a',
        detail: {
          askText: 'open my notes',
          trace: [{ type: 'password: [redacted]', password: '[redacted]' }],
        },
      },
      { id: 'b' },
    ],
  })
  // The screenshot was offered but not selected, so its data must not be in the body.
  expect(JSON.stringify(sent?.body)).not.toContain('base64')
  expect(log.mock.lastCall?.[0]).toMatch(
    /^\[jarn-desktop\] diagnostics report → 200 \(tier 1, 2 events, 1 ask\(s\) with content, \d+KB, with a note\)$/,
  )
})

test('sends no ask details when nothing is selected or flagged', async () => {
  emit({ e: 'ask.end', id: 'a', outcome: 'done', flags: [] })
  const { jarn } = openIsland()
  // Without a flagged ask there is nothing to offer, and the page is not asked.
  expect((await jarn.prepareDiagReport()).contents).toEqual([])
  expect(asked).toEqual([])
  emit({ e: 'ask.end', id: 'a', outcome: 'done', flags: ['slow'] })
  await jarn.prepareDiagReport()
  // The correction is given but its item is not selected, so the text is dropped and the tier
  // stays 0.
  expect(await jarn.submitDiagReport({ userSaidInstead: 'my notes' })).toMatchObject({ ok: true, events: 2 })
  const [sent] = await service.control.records({ kind: 'report' })
  // Without a session the report is filed under the device id.
  expect(sent).toMatchObject({ person: 'device-1', body: { tier: 0 } })
  expect(sent?.body).not.toHaveProperty('userSaidInstead')
  expect(sent?.body).not.toHaveProperty('authUserId')
})

// Both changes make the prepared report unusable: 11 minutes exceed the limit of 10, and signing
// up changes the user id from undefined to a real one.
test.each([
  ['that is outdated', async () => void vi.setSystemTime(Date.now() + 11 * 60_000)],
  [
    'of another account',
    ({ auth }: ReturnType<typeof openIsland>) => auth.signUpWithPassword('bob@example.com', PASSWORD),
  ],
])('prepares a report %s again', async (_, change) => {
  emit({ e: 'ask.end', id: 'a', outcome: 'done', flags: ['slow'] })
  const island = openIsland()
  const { jarn } = island
  await jarn.prepareDiagReport()
  await change(island)
  // The changed text shows whether the report was gathered again or taken from the first preview.
  details = { a: detail('a', { askText: 'open my mail' }) }
  await jarn.submitDiagReport({ include: ['a:ask-text'] })
  const [sent] = await service.control.records({ kind: 'report' })
  expect(sent?.body).toMatchObject({ events: [{ detail: { askText: 'open my mail' } }] })
  // Once for the preview and once more for the submission.
  expect(asked).toHaveLength(2)
})

test('drops malformed details from the page and still sends the report', async () => {
  // b lacks most fields, c has a time beyond the 8.64e15 ms that Date can hold, and d is null.
  const broken = { b: { askId: 'b' }, c: detail('c', { at: 1e20 }), d: null }
  for (const id of ['a', ...Object.keys(broken)]) emit({ e: 'ask.end', id, flags: ['slow'] })
  const { jarn } = openIsland()
  details = { a: detail('a'), ...broken }
  const { contents } = await jarn.prepareDiagReport()
  expect(contents.map(({ id }) => id)).toEqual(['a:ask-text', 'report:user-said'])
  // The selected ask has no details left, so the selection has no effect and the four events still
  // go out.
  expect(await jarn.submitDiagReport({ include: ['d:ask-text'] })).toMatchObject({ ok: true, events: 4 })
})

test('returns a distinct error code for each failure', async () => {
  const { jarn } = openIsland()
  // This answer applies to one request, which leaves the next one free for the 400 below.
  await service.control.begin({ path: '/functions/v1/desktop-problem-report', answer: 404, times: 1 })
  expect(await jarn.submitDiagReport()).toMatchObject({ ok: false, error: 'http', status: 404 })
  // A 404 is returned to the page but not reported as an error; the 400 further down is.
  expect(reportError).not.toHaveBeenCalled()
  await service.control.begin({ path: '/functions/v1/desktop-problem-report', answer: 400 })
  expect(await jarn.submitDiagReport()).toMatchObject({ ok: false, error: 'http', status: 400 })
  expect(reportError).toHaveBeenCalledTimes(1)
  // The service does not listen on port 1, so fetch fails without a status.
  expect(await openIsland(1).jarn.submitDiagReport()).toMatchObject({ ok: false, error: 'network' })
  // Has to come last: the island above reads the same variable, and with neither a session nor a
  // device id it would end in no-identity before reaching the network.
  deviceId = () => Promise.reject(new Error('EIO'))
  expect(await jarn.submitDiagReport()).toEqual({ ok: false, error: 'no-identity', events: 0, bytes: 0 })
})

test('writes the report into a file, and shows it, where the service is a part of the package', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-report-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const { jarn } = openIsland(service.port, { logs: join(folder, 'logs'), serviceSettings: 'settings.txt' })
  emit({ e: 'ask.end', id: 'a', flags: ['slow'] })
  // A report that is saved needs no identity, so the failing device id must not matter.
  deviceId = () => Promise.reject(new Error('EIO'))
  expect(await jarn.submitDiagReport({ note: 'slow', include: ['a:ask-text'] })).toMatchObject({
    ok: true,
    saved: true,
    events: 1,
  })
  const saved = JSON.parse(readFileSync(shown[0]!, 'utf8'))
  expect(saved).toMatchObject({ note: 'slow', events: [{ detail: { askText: 'open my notes' } }] })
  // Nothing may reach the service when the report is saved as a file.
  expect(await service.control.records({ kind: 'report' })).toEqual([])

  // Shows that the saved file's name matches the pattern for pruning. Twice the age limit leaves
  // ample room for the gap between the faked clock and the file's real modification time.
  expect(pruneDiagBundles(join(folder, 'logs'), Date.now() + 2 * DIAG_BUNDLE_TTL_MS)).toBe(1)
  // A regular file in the place of the logs folder makes saving fail.
  writeFileSync(join(folder, 'a file'), '')
  const { jarn: full } = openIsland(service.port, {
    logs: join(folder, 'a file'),
    serviceSettings: 'settings.txt',
  })
  expect(await full.submitDiagReport()).toMatchObject({ ok: false, error: 'not-saved' })
})

test('offers each part of an ask separately', () => {
  // x has no details and is skipped. c has no text, but its trace alone gives an item, labelled
  // with no app because neither the list nor a context names one.
  const items = contentItemsFor({ b: detail('b'), a: rich, c: detail('c', { askText: '', trace: [1] }) }, [
    'a',
    'x',
    'b',
    'c',
  ])
  expect(items.map(({ id, label, defaultOn }) => [id, label, defaultOn])).toEqual([
    ['a:ask-text', `What you typed at ${time}`, true],
    ['a:spoken', `The 1 line Jarn spoke at ${time}`, true],
    ['a:trace', `What Jarn clicked and typed at ${time}, and the apps it was in (Notes, Safari)`, true],
    ['a:screenshot', `One picture of your screen from ${time}`, false],
    ['b:ask-text', `What you said at ${time}`, true],
    ['c:trace', `What Jarn clicked and typed at ${time}, and the apps it was in (no app)`, true],
    ['report:user-said', 'The correction you type below (what you meant instead)', true],
  ])
  // With no items there is nothing to correct, so the correction is not offered either.
  expect(contentItemsFor({}, ['a'])).toEqual([])
})

// rich has no preActivation, so its trace gives four fields. In the last case b has only empty
// lists to give, and an id without a kind matches nothing, so neither ask is kept.
test.each([
  [['a:spoken'], ['spoken']],
  [['a:trace'], ['trace', 'frontmostByTurn', 'routeReason', 'context']],
  [
    ['a:context', 'a:screenshot'],
    ['context', 'screenshot'],
  ],
  [['b:trace', 'a'], undefined],
])('includes for the selection %j the fields %j', (include, parts) => {
  const kept = applyIncludes({ a: rich, b: detail('b') }, include)
  expect(kept.a && Object.keys(kept.a)).toEqual(parts)
  expect(kept.b).toBeUndefined()
})

test('masks a password that the ask tells in a sentence', () => {
  // The text holds no key or token; the sentence itself gives the password away.
  const told = detail('a', { askText: 'log in, my password is sunshine' })
  expect(applyIncludes({ a: told }, ['a:ask-text']).a?.askText).toBe('log in, my password is [redacted]')
})

test('attaches details to the ask’s relevant end event', () => {
  const end = (id: string, outcome: string, turns: number) =>
    ({ e: 'ask.end', t: '', id, outcome, turns }) as DiagEvent
  // The end with 12 turns is the relevant one: it comes after the failed one, and the abort that
  // follows has 0 turns.
  const events = [end('a', 'error', 1), end('a', 'done', 12), end('a', 'aborted', 0), end('b', 'done', 1)]
  const attached = attachDetails(events, { a: { askText: 'x' } })
  expect(attached.map((event) => event.detail)).toEqual([undefined, { askText: 'x' }, undefined, undefined])
})

test('trims an oversized report by its oldest events, keeping the selected ones', () => {
  // Event 3 has a detail, if an empty one, and so may not be dropped although it is among the
  // oldest.
  const events = Array.from({ length: 50 }, (_, n) => ({
    e: 'note',
    t: '',
    n,
    ...(n === 3 && { detail: {} }),
  }))
  const report = { events } as unknown as DiagReport
  const { body, dropped, tooLarge, bytes } = fitDiagReport(report, 1000)
  expect(bytes).toBeLessThanOrEqual(1000)
  expect(tooLarge).toBe(false)
  const left = JSON.parse(body).events.map(({ n }: { n: number }) => n)
  // Apart from event 3 the newest events remain. With 10 left, those would be 3 and 41 to 49.
  expect(left).toEqual([3, ...events.map(({ n }) => n).slice(50 - left.length + 1)])
  expect(dropped).toBe(50 - left.length)
  // Event 3 alone is already longer than 10 bytes, so the other 49 are dropped and the flag is
  // still set.
  expect(fitDiagReport(report, 10)).toMatchObject({ tooLarge: true, events: 1, dropped: 49 })
})
