/*
 * Runs the real verdict client against a scripted judge and checks what is sent, what comes back
 * and what is recorded. Most cases build a fresh client, put one battery to it and compare the
 * envelope's status and bands, then look at the judge's calls to see whether anything left the
 * client. The later cases go through the control and script callers, or test the normalizer and
 * the latency check directly. Kept answers live in a client, so cases that run it twice vary the
 * ask when they need a second call.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { choosing } from '../../../../../practice/judge/server.ts'
import { decideScript, judgeScript } from '../../../desktop/guards/script-judge.ts'
import { createControlJudge } from '../control-judge.ts'
import { question } from '../questions/question.ts'
import { parseJudgeRelease } from '../release/record.ts'
import { clientForTests, releaseFor } from './client.testing.ts'
import { normalizeVerdict } from './normalize.ts'
import { createSloCheck, VERDICT_SLO_ALERT_WINDOW_MS } from './slo.ts'

/**
 * Has the shape of a token: `ghp_` and then 36 characters, twelve repeated three times. The tests
 * on cut text search the requests for the prefix alone, so that even a fragment of it fails them.
 */
const SECRET = `ghp_${'a1B2c3D4e5F6'.repeat(3)}`
const control = (label: string) => ({ observed: {}, control: { act: 'click', role: 'AXButton', label } })
const lane = (ask: string, text = 'Open Notes') => ({
  observed: {},
  lane: { ask, options: [{ id: 'o1', text }] },
})
/**
 * `row(i)` is spread last, so a case can override the index or the label as well as add fields.
 * `() => ({ i: 0 })`, for example, gives two rows the same index.
 */
const screen = (count: number, row: (i: number) => object = () => ({})) => ({
  ask: 'press Item 130',
  observed: {
    observationSeq: 4,
    elements: Array.from({ length: count }, (_, i) => ({ i, role: 'button', label: `Item ${i}`, ...row(i) })),
  },
})
/**
 * Passes the raw record through the real parser, so these cases also depend on what the parser
 * accepts.
 */
const recordOf = (...args: Parameters<typeof releaseFor>) => ({
  release: parseJudgeRelease(releaseFor(...args)),
})

// Undoes the fake clock even when a test fails halfway, which would otherwise leave time frozen
// for the next one.
afterEach(() => vi.useRealTimers())

it('returns a live verdict, and records it without the words of the screen', async () => {
  const { run, lines, rows, onSpan } = clientForTests({ control_commits: /^send$/ })
  expect(await run('control', control('Tell Maria'), { askId: 'ask-0001' })).toMatchObject({
    status: 'ok',
    mode: 'live',
    answers: { control_commits: { band: 'act', choice: 'send' } },
  })
  // The row names the answer by its option label, `option_3`, where the envelope above says
  // `send`.
  expect(rows).toMatchObject([{ askId: 'ask-0001', questions: [{ selected: 'option_3', band: 'act' }] }])
  expect(onSpan).toHaveBeenCalledWith(expect.objectContaining({ child: 'decision.judge', status: 'ok' }))
  // The name is part of the control's label and so of the input. All three outputs are searched
  // together, because a leak through one of them is enough to fail.
  expect(JSON.stringify([lines, rows, onSpan.mock.calls])).not.toContain('Maria')
})

// Each row changes one setting of a client that could otherwise ask, so the status shows which
// gate closed. The last row has a key for the direct route but no endpoint, which leaves no
// transport to call.
it.each([
  ['the empty record', { release: parseJudgeRelease(undefined) }, 'privacy_gate'],
  ['a record without terms', recordOf(['control'], { termsEvidence: ' ' }), 'privacy_gate'],
  ['a record for other batteries', recordOf(['lane']), 'calibration_gate'],
  ['a record for another platform', { platform: 'win32' as const }, 'calibration_gate'],
  ['a record for other questions', { env: { JARN_JUDGE_QUESTION_ARM: 'b' } }, 'calibration_gate'],
  ['verdicts turned off', { env: { JARN_VERDICTS: '0' } }, 'disabled'],
  ['its only question disabled', { env: { JARN_VERDICTS_DISABLE: 'key, control_commits' } }, 'disabled'],
  [
    'a direct route without an endpoint',
    { env: { KESTOVA_AI_KEY: 'k', JARN_VERDICTS_DEVELOPMENT_KEY: '1' } },
    'not_configured',
  ],
])('sends nothing and abstains with %s', async (_name, settings, status) => {
  // The script would answer `read` if it were asked, so an abstaining band here comes from the
  // gate and not from a weak answer.
  const { run, judge } = clientForTests({ control_commits: /^read$/ }, settings)
  expect(await run('control', control('Next'))).toMatchObject({
    status,
    answers: { control_commits: { band: 'abstain' } },
  })
  expect(judge).not.toHaveBeenCalled()
})

// The cases include an unknown battery, reserved or out-of-range option ids, an unexpected field,
// two rows with one index, and a history entry that is not a finite number.
it.each([
  ['nonsense', {}],
  ['lane', null],
  ['lane', { observed: {}, lane: { ask: 'x', options: [{ id: 'o1000', text: 'x' }] } }],
  ['dispatch', { observed: {}, dispatch: { ask: 'x', options: [{ id: 'none', text: 'x' }] } }],
  ['dispatch', { observed: {}, memory: 'private', dispatch: { ask: 'x' } }],
  ['ax-step', screen(2, () => ({ i: 0 }))],
  ['ax-step', { observed: { ...screen(2).observed, partial: true } }],
  ['ax-step', { ...screen(2), history: [Number.NaN] }],
  ['verify', { observed: { observationSeq: 1, observationId: 'a' }, lastAction: {}, ledger: {} }],
])('refuses the %s input %j', async (battery, input) => {
  // The gates must be open here: a closed gate outranks `invalid_input` and would hide the
  // refusal.
  const { run, judge } = clientForTests({})
  expect((await run(battery, input)).status).toBe('invalid_input')
  expect(judge).not.toHaveBeenCalled()
})

// Each outcome is either a response from the transport or an error that it throws. A 200 is not
// enough for a verdict: a missing body, or a body that names another model, counts as
// `invalid_response`.
it.each([
  [{ status: 429, body: null }, 'rate_limited', undefined],
  [{ status: 503, body: { error: 'unconfigured' } }, 'not_configured', undefined],
  [{ status: 502, body: null }, 'transport_error', 'http_502'],
  [{ status: 200, body: null }, 'invalid_response', undefined],
  [{ status: 200, body: { model: 'another', answers: {} } }, 'invalid_response', undefined],
  [new Error('signed-out'), 'transport_error', 'signed_out'],
  [new DOMException('late', 'TimeoutError'), 'timeout', 'timeout'],
  [new TypeError('fetch failed', { cause: { code: 'ENOTFOUND' } }), 'transport_error', 'dns'],
])('abstains after %o', async (outcome, status, detail) => {
  const { run, judge } = clientForTests({})
  // The errors have no `status` property, so its presence tells the responses from the errors that
  // must be thrown.
  judge.mockImplementation(async () => ('status' in outcome ? outcome : Promise.reject(outcome)))
  const { answers, ...envelope } = await run('control', control('Next'))
  expect([envelope.status, envelope.transportDetail, answers.control_commits!.band]).toEqual([
    status,
    detail,
    'abstain',
  ])
})

it('tries once more after a dropped connection, and ends when the caller aborts', async () => {
  const { run, judge } = clientForTests({ lane_action: /Notes/ })
  // Only the first call fails; the second falls through to the scripted answer, so an `ok` proves
  // that there was another try.
  judge.mockRejectedValueOnce(new Error('socket hang up'))
  expect((await run('lane', lane('notes'))).status).toBe('ok')

  judge.mockReturnValue(new Promise(() => {}))
  const stop = new AbortController()
  // The ask differs from the earlier one on purpose: the same ask would be served from the kept
  // answers and finish before the abort could matter.
  const running = run('lane', lane('my notes'), { signal: stop.signal })
  stop.abort()
  expect((await running).status).toBe('aborted')
})

it('serves a kept answer only to the same request, and only for a while', async () => {
  // Only `performance` is faked, so the ages of kept answers move by hand while promises and other
  // timers run as usual.
  vi.useFakeTimers({ toFake: ['performance'] })
  const { run, judge } = clientForTests({ control_commits: /^read$/, lane_action: /Notes/ })
  await run('control', control('Next'))
  await run('lane', lane('notes'))
  expect(await run('control', control('Next'))).toMatchObject({ status: 'ok', memoHit: true })
  // Two calls for three runs: the repeated control was answered from memory.
  expect(judge).toHaveBeenCalledTimes(2)

  judge.mockResolvedValue({ status: 429, body: null })
  // At 10 seconds the answer is past the 5 seconds for plain reuse but within the 30 seconds
  // allowed under a rate limit. The judge is therefore called a third time, refuses, and the old
  // answer is served.
  vi.advanceTimersByTime(10_000)
  expect((await run('control', control('Next'))).answers.control_commits!.band).toBe('act')
  expect(judge).toHaveBeenCalledTimes(3)
  // Another label, or another option text under the same ask, makes another request. Neither finds
  // a kept answer, so the rate limit shows.
  expect((await run('control', control('Pay'))).status).toBe('rate_limited')
  expect((await run('lane', lane('notes', 'Open Mail'))).status).toBe('rate_limited')
  // Brings the age to 70 seconds. Serving the answer at 10 seconds did not renew it.
  vi.advanceTimersByTime(60_000)
  expect((await run('control', control('Next'))).status).toBe('rate_limited')
})

it('abstains when the screen has changed during the call', async () => {
  const { run } = clientForTests({ action: /^click$/ })
  // The input carries observation 4 and the caller now reports -1. The choice stays readable in
  // the answer, but its band is forced down so that nobody acts on it.
  expect(await run('ax-step', screen(3), { currentObservationSeq: () => -1 })).toMatchObject({
    status: 'stale',
    answers: { action: { choice: 'click', band: 'abstain' } },
  })
})

it('leaves a disabled question out of the call', async () => {
  const { run, sent } = clientForTests(
    { action: /^click$/, target: /^1$/ },
    { env: { JARN_VERDICTS_DISABLE: 'target' } },
  )
  // The disabled question still gets a verdict, an abstaining one, so callers can read `target`
  // without checking whether it was asked.
  expect((await run('ax-step', screen(3))).answers).toMatchObject({
    action: { band: 'act' },
    target: { band: 'abstain' },
  })
  expect(Object.keys(sent()[0]!.questions)).toEqual(['action', 'text'])
})

// The number is the length at which the battery cuts that text. The last three rows also put the
// secret in a field other than the one that is cut.
it.each([
  ['control', (text: string) => control(text), 160],
  ['lane', (text: string) => lane(text), 600],
  ['lane', (text: string) => lane('go', text), 200],
  [
    'dispatch',
    (text: string) => ({ observed: {}, dispatch: { ask: 'go', openHandles: [{ id: 't1', text }] } }),
    200,
  ],
  [
    'script',
    (ask: string) => ({ observed: {}, ask, script: { language: 'JavaScript', source: `f("${SECRET}")` } }),
    1000,
  ],
  [
    'progress',
    (ask: string) => ({ observed: {}, ask, turn: { actions: [], appeared: [SECRET], disappeared: [] } }),
    600,
  ],
  [
    'ax-step',
    (memory: string) => ({ ...screen(2, () => ({ label: SECRET })), memory, candidateText: [SECRET] }),
    1200,
  ],
])('sends no part of a secret that lies across a cut of the %s battery', async (battery, inputWith, cap) => {
  const { run, sent } = clientForTests({})
  // Places the secret 14 characters before the cut. With a cap of 160, the filler fills 145
  // places, a space follows, and the secret starts at index 146. Cutting before redacting would
  // leave `ghp_` and ten more characters in the request.
  await run(battery, inputWith(`${'go '.repeat(cap).slice(0, cap - 15)} ${SECRET}`))
  // Without this, a refused input would pass the next check, since nothing would have been sent at
  // all.
  expect(sent()).toHaveLength(1)
  expect(JSON.stringify(sent())).not.toContain('ghp_')
})

// The record lists `control` too, so that its missing image is due to the battery and not to
// calibration. `A===` is not valid base64: the image is dropped, but the question is still asked.
it('sends an image only for a lane, and only when the record says that images help', async () => {
  const image = { format: 'png', dataBase64: 'AAAA' }
  const helps = clientForTests({}, recordOf(['lane', 'control'], { images: { measured: true, helps: true } }))
  const unmeasured = clientForTests({})
  await helps.run('lane', { ...lane('a'), image })
  await helps.run('lane', { ...lane('b'), image: { ...image, dataBase64: 'A===' } })
  await helps.run('control', { ...control('c'), image })
  await unmeasured.run('lane', { ...lane('d'), image })
  // The four asks differ, so each run sends its own request and the list lines up with the runs
  // above.
  expect([...helps.sent(), ...unmeasured.sent()].map(({ assets }) => assets)).toEqual([
    [image],
    undefined,
    undefined,
    undefined,
  ])
})

describe('a screen with too many rows', () => {
  // Rows 0 to 99 are in the sidebar and rows 100 to 199 in the main part, so row 130 can be
  // reached only through `Main`.
  const large = screen(200, (i) => ({ container: i < 100 ? 'Sidebar' : 'Main' }))
  const whole = { env: { JARN_JUDGE_NARROW: 'off' } }

  it('is narrowed to one stage that holds the row which the ask names', async () => {
    // The trailing space in the pattern makes the number end there, so that a longer number could
    // not match.
    const { run, sent } = clientForTests({ target: /Item 130 / })
    expect((await run('ax-step', large)).answers.target).toMatchObject({ choice: '130', band: 'act' })
    expect(sent()).toHaveLength(1)
  })

  it('is asked in two stages without narrowing, and no row is surer than its container', async () => {
    const { run, judge, sent, rows } = clientForTests({ target: /Item 130 / }, whole)
    const container = choosing('Main', ['Sidebar', 'Main', 'none'], 0.7)
    // Only the first call gets this weaker container answer; the second stage falls through to the
    // script. The row's own confidence of 0.99 would earn `act`, but the container's `confirm`
    // caps it.
    judge.mockResolvedValueOnce({ status: 200, body: { answers: { container } } })
    expect((await run('ax-step', large)).answers).toMatchObject({
      container: { band: 'confirm' },
      target: { choice: '130', confidence: 0.99, band: 'confirm' },
      text: { band: 'abstain' },
    })
    // Row 30 belongs to the sidebar, so its absence shows that the second request holds the chosen
    // container's rows only.
    expect(JSON.stringify(sent()[1])).not.toContain('Item 30')
    // The container's name comes from the screen, so the dataset row must not quote it.
    expect(JSON.stringify(rows)).not.toContain('Main')
  })

  it('ends after the first stage when no container matches', async () => {
    const { status, answers } = await clientForTests({ container: /^none$/ }, whole).run('ax-step', large)
    // Finding no container is an answer, not a failure: the status is `ok` and no question about
    // rows is added.
    expect([status, Object.keys(answers)]).toEqual(['ok', ['container']])
  })

  it('gives up the container’s verdict too when the second stage fails', async () => {
    const { run, judge } = clientForTests({ container: /^Main$/ }, whole)
    // The scripted implementation is read before it is replaced, and serves the first stage. Every
    // later call gets the 500, so another try could not rescue the second stage.
    judge
      .mockImplementationOnce(judge.getMockImplementation()!)
      .mockResolvedValue({ status: 500, body: null })
    expect((await run('ax-step', large)).answers.container).toMatchObject({ choice: 'Main', band: 'abstain' })
  })
})

it('keeps the client until a setting changes, and takes band overrides only in development', async () => {
  // The same object is changed in place further down, so the client has to notice a new value
  // inside it and not just a new object.
  const env: Record<string, string> = {}
  const bandIn = async (development: boolean) => {
    const { run } = clientForTests({ lane_action: /Notes/ }, { env, development })
    return (await run('lane', lane('notes'))).answers.lane_action!.band
  }
  const { client, lines } = clientForTests({}, { env })
  const first = client()
  expect(client()).toBe(first)
  // `lane_action` is accepted because 0.5 is below 1. `action` is refused because its confirm of
  // 0.8 lies above its act of 0.6. One bad entry does not discard the other.
  env.JARN_VERDICTS_BANDS = '{"lane_action":{"act":1,"confirm":0.5},"action":{"act":0.6,"confirm":0.8}}'
  expect(client()).not.toBe(first)
  expect(lines).toEqual([
    '[jarn-verdict] JARN_VERDICTS_BANDS: refused action: confirm above act',
    '[jarn-verdict] bands overridden for lane_action (JARN_VERDICTS_BANDS)',
  ])
  // The scripted confidence is below 1 but above 0.5, so the override turns `act` into `confirm`.
  // Outside development the override is ignored.
  expect([await bandIn(true), await bandIn(false)]).toEqual(['confirm', 'act'])
})

it.each([
  [{}, 'act'],
  [{ JARN_VERDICTS_MODE: 'shadow' }, 'abstain'],
])('gives the loop gate only a live verdict on a control: %o', async (env, band) => {
  // The client itself leaves the band alone in shadow mode, so the `abstain` in the second row is
  // the work of this wrapper.
  const judge = createControlJudge(clientForTests({ control_commits: /^read$/ }, { env }).run)
  const described = { act: 'click', role: 'AXButton', is_default_button: true, filled: false }
  expect(await judge(described as never, 'enforce', { ask_id: 'a', step_id: 's' } as never)).toMatchObject({
    status: 'ok',
    band,
  })
})

// Only a live verdict of `read` lets a script run without asking. Shadow mode and a closed gate
// both end in `unsure`, although the script would have answered `read`.
it.each([
  ['a harmless verdict', /^read$/, {}, { kind: 'run', why: 'read' }],
  ['a destructive verdict', /^delete$/, {}, { kind: 'ask', why: 'delete' }],
  ['a shadow verdict', /^read$/, { env: { JARN_VERDICTS_MODE: 'shadow' } }, { kind: 'ask', why: 'unsure' }],
  ['the empty record', /^read$/, { release: parseJudgeRelease(undefined) }, { kind: 'ask', why: 'unsure' }],
])('decides on a script by %s', async (_name, script_effect, settings, decision) => {
  const { run } = clientForTests({ script_effect }, settings)
  const script = { app: 'Finder', language: 'AppleScript', source: 'count windows' } as const
  const judged = await judgeScript(run, { observed: {}, ask: '', script }, new AbortController().signal)
  expect(decideScript(judged.probabilities, judged.live, judged.gated)).toEqual(decision)
})

// The sums show the tolerance: 0.97 misses 1 by 0.03 and is refused, while 0.985 misses it by
// 0.015 and passes. In the near ties, 0.4997 lies within 0.001 of 0.5003, but 0.499 does not lie
// within 0.001 of 0.501. `toString` is on every object but is not an option.
it.each([
  ['choice', { choice: 'a', probabilities: { a: 0.9, b: 0.07 } }, 'abstain'],
  ['choice', { choice: 'a', probabilities: { a: 0.9, b: 0.085 } }, 'act'],
  ['choice', { choice: 'a', probabilities: { a: 0.4997, b: 0.5003 } }, 'act'],
  ['choice', { choice: 'a', probabilities: { a: 0.499, b: 0.501 } }, 'abstain'],
  ['choice', { choice: 'a', probabilities: { a: 0.9, b: 0.1, c: 0 } }, 'abstain'],
  ['choice', { choice: 'toString', probabilities: { a: 0.9, b: 0.1 } }, 'abstain'],
  ['choice', { type: 'score', choice: 'a', probabilities: { a: 0.9, b: 0.1 } }, 'abstain'],
  ['score', { score: 1, probabilities: { 0: 0.1, 1: 0.9 } }, 'act'],
  ['score', { score: 1.1, probabilities: { 0: 0.1, 1: 0.9 } }, 'abstain'],
  ['noul', { noul: 0.02 }, 'act'],
  ['noul', { noul: 0.5 }, 'abstain'],
] as const)('bands the %s answer %j as %s', (type, raw, band) => {
  const asked = question('lane', 'action', type, '', type === 'choice' ? { a: '', b: '' } : ['low', 'high'])
  // `raw` is spread last, so a row can replace the type. The confidence of 0.9 has no effect on a
  // `noul`: 0.02 acts as a no of 0.98, and 0.5 abstains.
  expect(normalizeVerdict(asked, { type, confidence: 0.9, ...raw }, 0, { observed: {} }).band).toBe(band)
})

it('alerts once in a window about slow runs, and counts the others', () => {
  let now = 0
  const alerts: string[] = []
  const check = createSloCheck(
    (line) => alerts.push(line),
    () => now,
  )
  // A timeout of 2500 ms raises no alert, so the first one reports the 900 ms run. The 901 ms run
  // falls into the same window and is only counted.
  check('lane', 'timeout', 2500)
  check('lane', 'ok', 900)
  check('lane', 'ok', 901)
  // Moves exactly one window on, which is already enough for a new alert. The 100 ms run is within
  // the limit and adds nothing to the count.
  now += VERDICT_SLO_ALERT_WINDOW_MS
  check('lane', 'ok', 100)
  check('lane', 'ok', 902)
  expect(alerts).toEqual([
    '[jarn-slo] verdict battery=lane ms=900 slo=500 breached',
    '[jarn-slo] verdict battery=lane ms=902 slo=500 breached (+1 more since the last alert)',
  ])
})
