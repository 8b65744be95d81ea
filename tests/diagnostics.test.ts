/*
 * Checks what Jarn records about itself: trace files, log lines, problem reports, analytics
 * events, errors and the local debug server. Tests play the page's part by running scripts in its
 * windows, then read the log, the files on disk or the records of the service. They depend on
 * their order, since the log keeps growing: the report needs the ask that the hash test began, and
 * a later test compares with its hashes. The debug server test quits Jarn, and the next one starts
 * it again.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { DEBUG_TOKEN_HEADER } from '../src/main/reporting/debug-server/request.ts'
import type { ChromeEvent } from '../src/main/telemetry/trace/export.ts'
import type { DiagReportPreview } from '../src/shared/ipc/diagnostics.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests({ environment: { JARN_DEBUG: '1' } })

/** The analytics events that the service has, oldest first. */
const events = async (name: string) =>
  (await jarn.service.records({ kind: 'event' })).filter((event) => event.name === name).reverse()

/**
 * The words are in _t. Tests look for a part of them, "table for two", wherever they must not turn
 * up.
 */
const ASK_START = { e: 'ask.start', id: 'a1', source: 'typed', _t: 'book a table for two' }
/** Emits an event as the character window does during an ask. */
const emitInPage = (event: object) =>
  jarn.run('index.html', `console.log('[jarn-diag] ' + JSON.stringify(${JSON.stringify(event)}))`)
/**
 * A dot does not match a line break, so each log line gives at most one hash, and the hashes come
 * in the order of the log.
 */
const askHashes = () =>
  [...jarn.log().matchAll(/"ask.start".*"ask":"([0-9a-f]{16})"/g)].map(([, hash]) => hash)

it('writes one trace file for an ask across the page and the main process', async () => {
  const clockInForce = () => jarn.run('index.html', 'jarn.traceClockAlign({})')
  // The trace below must carry a clock offset measured by ping, so nothing is traced before that
  // is in force.
  await soon(clockInForce).toMatchObject({ source: 'ping' })
  // As the page's tracer does for an ask.
  await jarn.run(
    'index.html',
    `(async () => {
      const [trace, id, began] = ['a1b2c3d4', 'p1-1', Date.now()]
      jarn.traceContext({ askId: trace, spanId: id })
      await jarn.runningApps()
      jarn.traceContext(null)
      const [ts, dur] = [began * 1000, (Date.now() - began + 1) * 1000]
      await jarn.traceSpans([{ name: 'ask', trace, id, lane: 'renderer', ts, dur, args: { source: 'typed' } }])
    })()`,
  )
  const traces = join(jarn.userData, 'logs/traces')
  const files = () =>
    readdirSync(traces, { recursive: true, encoding: 'utf8' }).filter((name) =>
      name.endsWith('a1b2c3d4.json'),
    )
  // The file is written again when the page's spans arrive.
  const spans = await soon.passes((): ChromeEvent[] => {
    // Until the file exists, files()[0] is undefined and join throws; a file that is not yet whole
    // makes JSON.parse throw. Both only lead to another attempt.
    const written: ChromeEvent[] = JSON.parse(readFileSync(join(traces, files()[0]!), 'utf8'))
    expect(written.map(({ name }) => name)).toContain('ask')
    return written
  })
  // The page and the main process must share one file, named after the trace id.
  expect(files()).toHaveLength(1)
  // Phase X marks spans with a duration. The first entry is read separately below, for its clock
  // values.
  const told = spans.filter(({ ph }) => ph === 'X')
  const ask = told.find(({ name }) => name === 'ask')!
  // The page may make other calls meanwhile.
  const calls = told.filter((span) => span !== ask)
  expect([ask.pid, ask.args.parentSpanId]).toEqual([1, undefined])
  // The set folds repeated calls into one entry, so their number does not matter, but every one
  // must come from process 2 and have the page's span p1-1 as its parent.
  expect(new Set(calls.map(({ name, pid, args }) => [name, pid, args.parentSpanId].join()))).toEqual(
    new Set(['transport.ipc,2,p1-1']),
  )
  const { clockSource, clockOffsetMs, clockUncertaintyMs } = spans[0]!.args
  expect(clockSource).toBe('ping')
  const endOf = ({ ts, dur = 0 }: ChromeEvent) => ts + dur
  // Times are in microseconds and the uncertainty is in milliseconds, so an uncertainty of 2 lets
  // the call end up to 2000 after the ask.
  expect(endOf(calls[0]!)).toBeLessThanOrEqual(endOf(ask) + 1000 * Number(clockUncertaintyMs))
  // Both read the same machine's clock.
  expect(Math.abs(Number(clockOffsetMs))).toBeLessThan(5000)
})

it('logs a hash of what the user said, and never the words', async () => {
  await emitInPage({ ...ASK_START, id: 'a0' })
  // The two asks differ only in their id, so one distinct hash shows that it depends on the words
  // and not on the id.
  await emitInPage(ASK_START)
  await soon(askHashes).toHaveLength(2)
  expect(new Set(askHashes()).size).toBe(1)
  expect(jarn.log() + jarn.printed()).not.toContain('table for two')
})

it('sends a problem report from the island to the service', async () => {
  // This ends the ask a1 that the test above began. The ask a0 never ends, and the page is later
  // asked for a1 alone.
  await emitInPage({ e: 'ask.end', id: 'a1', outcome: 'done', turns: 2, wallMs: 41_000, flags: ['slow'] })
  await soon(jarn.log).toContain('"flags":["slow"]')
  // The handler leaves the ids on window, where a later script can read them, and void keeps its
  // own return value out of the result.
  await jarn.run('index.html', 'void jarn.onDiagCollect((askIds) => { window.askedFor = askIds; return {} })')

  const { summary } = await jarn.run<DiagReportPreview>('island.html', 'jarn.prepareDiagReport()')
  expect(summary).toMatch(/ 1 ask in the last 30 minutes, .* 1 flagged, \d+ events\.$/)
  await soon(() => jarn.run('index.html', 'window.askedFor')).toEqual(['a1'])

  const sent = await jarn.run('island.html', `jarn.submitDiagReport({ note: 'slow today' })`)
  expect(sent).toMatchObject({ ok: true, status: 200 })
  const reports = await jarn.service.records({ kind: 'report' })
  expect(reports).toMatchObject([{ body: { tier: 0, note: 'slow today', summary: { asks: 1 } } }])
  // The report names the ask by the hash that is also in the log, and so can be matched to it
  // without the words.
  expect(JSON.stringify(reports)).toContain(askHashes()[0])
  expect(JSON.stringify(reports)).not.toContain('table for two')
})

it('admits local tools with the token, and refuses web pages', async () => {
  const [, address, tokenFile = ''] = /listening on (\S+); the token is in (\S+)/.exec(jarn.log()) ?? []
  const token = readFileSync(tokenFile, 'utf8').trim()
  const ask = async (headers: Record<string, string>) => {
    const reply = await fetch(`${address}/character-eval`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', ...headers },
      body: JSON.stringify({ js: 'document.title' }),
    })
    return [reply.status, await reply.json()]
  }
  // The script runs in the character's page, whose title is the result. Without the token the
  // answer is 401, and with an Origin header, as browsers send it, even the right token gets 403.
  expect(await ask({ [DEBUG_TOKEN_HEADER]: token })).toEqual([200, { ok: true, result: 'Jarn' }])
  expect((await ask({}))[0]).toBe(401)
  expect((await ask({ [DEBUG_TOKEN_HEADER]: token, origin: 'http://shop.localhost' }))[0]).toBe(403)
  await jarn.quit()
  expect(existsSync(tokenFile)).toBe(false)
})

it('counts an install once, and keeps its accounts apart', async () => {
  await jarn.start()
  const credentials = `'ada@example.com', 'a good secret'`
  await jarn.run('index.html', `jarn.signUpWithPassword(${credentials})`)
  // Opening the link from the mail confirms the address before the sign-in.
  await fetch((await jarn.service.mail())[0]!.link)
  await jarn.run('index.html', `jarn.signInWithPassword(${credentials})`)
  // The sign-out has to wait until the sign-in is recorded, or the event might be missing below.
  await soon(() => events('$identify')).toHaveLength(1)
  await jarn.run('index.html', 'jarn.signOut()')
  await jarn.quit()
  await jarn.start()
  // One closing comes from the quit in the test above, before the sign-in, and one from the quit
  // after the sign-out. The person must differ between them.
  await soon(() => events('app_closed')).toHaveLength(2)
  const [before, after] = (await events('app_closed')).map(({ person }) => person)
  expect(after).not.toBe(before)
  // Several starts have led to one install event, under the first person. The identify event names
  // that same person as the anonymous one before the account.
  expect(await events('app_installed')).toMatchObject([{ person: before }])
  expect(await events('$identify')).toMatchObject([{ body: { properties: { $anon_distinct_id: before } } }])
})

it('gives the same words the same hash in a later run', async () => {
  // These hashes come from before the restarts above, so an equal one now shows that hashing does
  // not change from run to run.
  const earlier = askHashes()
  await emitInPage(ASK_START)
  await soon(askHashes).toEqual([...earlier, earlier[0]])
})

it('reports a page’s failure to the error service', async () => {
  // Thrown from a timer, the error is uncaught in the page; thrown directly, it would only make
  // this call fail.
  await jarn.run('index.html', `void setTimeout(() => { throw new RangeError('too far') })`)
  await soon(async () => JSON.stringify(await jarn.service.records({ kind: 'error' }))).toContain('too far')
})
