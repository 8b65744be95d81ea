/*
 * Exercises the planner through a scripted post, the conversion of fast replies and the two
 * warmers, all on a fake clock. The planner tests go through call(), which starts the request,
 * runs the pending timers and then hands over the result, so long waits cost no real time and the
 * expected ms values are exact. The warmer tests swap fetch for a mock and count its calls.
 */
import { describe, expect, it, vi } from 'vitest'
import type { PlannerBody } from '../../../../shared/loop/planner.ts'
import { pause } from '../../../../shared/util/pause.ts'
import { bareSituation } from '../../situation/bare-situation.ts'
import { answerPlan, fakeClockForTests } from '../turn/loop.testing.ts'
import { fastPlanOf } from './fast-plan.ts'
import { createPlanner, PLANNER_DEADLINE_MS } from './planner.ts'
import type { PlannerReply, PlannerRequest, PostPlan } from './records.ts'
import { createEdgeWarm, createPlannerCacheWarm, EDGE_WARM_EVERY_MS } from './warm.ts'

fakeClockForTests()

const reply = (status: number, more: Partial<PlannerReply> = {}): PlannerReply => ({
  ok: status === 200,
  status,
  body: {},
  ms: 1,
  ...more,
})
/**
 * The cache_read of 1.5 is no whole number; the retry test below expects usage undefined although
 * the plan itself is accepted.
 */
const planned = reply(200, {
  body: {
    plan: answerPlan('Hi.'),
    model: 'm',
    usage: { input: 1, cache_read: 1.5, cache_write: 0, output: 2 },
  },
})

async function call(
  post: PostPlan,
  more: Partial<PlannerRequest> = {},
  signal = new AbortController().signal,
) {
  const situation = bareSituation('ask', { said: 'hi', via: 'typed' }, [], '')
  const plan = createPlanner({
    post,
    now: () => Date.now(),
    uuid: () => crypto.randomUUID(),
    card: () => 'card',
  })
  // Not awaited here: the waits inside end when the fake timers run on the next line, so awaiting
  // first would hang.
  const result = plan({ v: 2, ask: 'hi', askId: 'ask', situation, log: [], ...more }, signal)
  await vi.runAllTimersAsync()
  return result
}

describe('a planner call', () => {
  // A 401 outweighs the error text beside it, and a 200 still fails when its plan is absent or
  // malformed. The undefined reply ends as 'network' because attemptPost accepts nothing but an
  // object.
  it.each([
    [reply(200), 'invalid'],
    [reply(200, { body: { plan: { steps: 'none' } } }), 'invalid'],
    [reply(502), 'invalid'],
    [reply(499), 'aborted'],
    [reply(401, { error: 'network' }), 'signed-out'],
    [reply(504), 'timeout'],
    [reply(400), 'rejected'],
    [reply(0, { error: 'incomplete' }), 'unavailable'],
    [undefined as never, 'network'],
  ])('classifies %j as %s', async (given, error) => {
    expect(await call(async () => given)).toMatchObject({ ok: false, error })
  })

  // The word 'docs' is enough to send google docs, but 'news' does not bring hacker news, nor
  // 'you' youtube. The dev server and github are expected with each ask.
  it.each([
    ['open my Vercel projects', ['vercel']],
    ["can you put the milk on my list? I don't need the news", []],
    ['open my docs', ['google docs']],
  ])("sends with %j the user's own places and of the public sites %j", async (said, named) => {
    const places = [
      { name: 'site (running dev server)', url: 'http://localhost:3000', from: 'site' },
      { name: 'github', url: 'https://github.com', from: 'saved' },
      { name: 'hacker news', url: 'https://news.ycombinator.com', from: 'site' },
      { name: 'vercel', url: 'https://vercel.com/dashboard', from: 'tool' },
      { name: 'imdb', url: 'https://www.imdb.com', from: 'site' },
      { name: 'youtube', url: 'https://www.youtube.com', from: 'site' },
      { name: 'google docs', url: 'https://docs.google.com', from: 'site' },
    ] as const
    const ask = { said, via: 'typed' } as const
    const situation = { ...bareSituation('ask', ask, [], ''), places: [...places] }
    const post = vi.fn<PostPlan>(async () => planned)
    await call(post, { situation, ask: said })
    const sent = post.mock.calls[0]![0].situation.places!.map(({ name }) => name)
    expect(sent).toEqual(['site (running dev server)', 'github', ...named])
  })

  it('waits as long as the server says after a rate limit, and retries with the same body', async () => {
    const replies = [reply(429, { retryAfterMs: 250.6 }), reply(429, { body: { retry_after: 2 } }), planned]
    const bodies: PlannerBody[] = []
    const result = await call(async (body) => replies[bodies.push(body) - 1]!, { quickAnswer: true })
    // The first wait is given in milliseconds and the second in seconds: 250.6 is rounded up to
    // 251 and 2 seconds add 2000, which makes 2251.
    expect(result).toMatchObject({ ok: true, ms: 2251, model: 'm', usage: undefined })
    // The same requestId in all three bodies marks them as one request.
    expect(bodies).toEqual(
      Array(3).fill(
        expect.objectContaining({ requestId: bodies[0]!.requestId, quick_answer: true, card: 'card' }),
      ),
    )
  })

  it('gives up on a lasting rate limit', async () => {
    // The server asks for 600000 ms, but the planner reports 'rate' with 8000 ms spent.
    expect(await call(async () => reply(429, { retryAfterMs: 600_000 }))).toMatchObject({
      error: 'rate',
      ms: 8000,
    })
  })

  const lasting = { lasting: true, message: 'Set the key.' }
  // A row holds the replies in order, a piece to stream before each of them, and the outcome,
  // where a plain string is the expected message.
  it.each([
    ['is tried again after one 503', [reply(503), planned], '', { ok: true }],
    ['is tried again after a rate limit and a 503', [reply(429), reply(503), planned], '', { ok: true }],
    ['fails after a second 503', [reply(503), reply(503)], '', { error: 'unavailable' }],
    ['passes on what only the user can change', [reply(503, { body: lasting })], '', lasting.message],
    ['is not repeated once a piece of the plan has arrived', [reply(503)], '{', { error: 'unavailable' }],
  ])('%s', async (_, replies, piece, expected) => {
    const left = [...replies]
    const post: PostPlan = async (_body, _signal, onDelta) => {
      if (piece) onDelta?.(piece)
      return left.shift()!
    }
    // Without a callback of its own, attemptPost gives the post none either, so onText is needed
    // for the piece to arrive.
    const result = await call(post, { onText() {} })
    expect(result).toMatchObject(typeof expected === 'string' ? { ok: false, message: expected } : expected)
    // An empty queue shows that each listed reply was asked for; a further post would have got
    // undefined.
    expect(left).toEqual([])
  })

  // In the first row the caller aborts at twice the deadline, so the timer comes first; in the
  // second the abort at 100 ms does.
  it.each([
    ['timeout', PLANNER_DEADLINE_MS * 2, PLANNER_DEADLINE_MS],
    ['aborted', 100, 100],
  ])('reports %s and aborts a post that never answers', async (error, abortAfterMs, ms) => {
    const caller = new AbortController()
    setTimeout(() => caller.abort(), abortAfterMs)
    let posted: AbortSignal | undefined
    const post: PostPlan = (_body, signal) => {
      posted = signal
      return new Promise(() => {})
    }
    expect(await call(post, {}, caller.signal)).toMatchObject({ ok: false, error, ms })
    // The post holds attemptPost's inner signal, which must fire in both cases so that the
    // abandoned request can stop.
    expect(posted?.aborted).toBe(true)
  })

  it('takes a long plan that keeps arriving, and gives up once nothing more comes', async () => {
    const streams =
      (pieces: number, last: Promise<PlannerReply>): PostPlan =>
      async (_body, _signal, onDelta) => {
        for (let piece = 0; piece < pieces; piece++) {
          // Each pause ends 1000 ms before the restarted timer would fire, so four pieces take
          // nearly four deadlines in all and still succeed.
          await pause(PLANNER_DEADLINE_MS - 1000)
          onDelta!('…')
        }
        return last
      }
    const onText = vi.fn()
    expect(await call(streams(4, Promise.resolve(planned)), { onText })).toMatchObject({ ok: true })
    // The one piece comes at the deadline less 1000 ms and restarts the full time, hence two
    // deadlines less 1000.
    expect(await call(streams(1, new Promise(() => {})), { onText })).toMatchObject({
      error: 'timeout',
      ms: 2 * PLANNER_DEADLINE_MS - 1000,
    })
  })
})

describe('a fast reply', () => {
  const open = {
    tool: 'open',
    intent: 'navigate',
    target: 'https://a.test',
    input: '',
    expect: '',
    say: '',
    done: true,
    cites: [],
  }
  const answer = { ...open, tool: 'answer', intent: 'answer', say: 'Lima.', cites: ['knowledge'] }

  // A false done refuses a navigation but not a page opened to be read. The cite me1 stands in the
  // card below, me does not, and 'web search' fails as a service name because of its space.
  it.each([
    [open, 'fast lane: open (navigate)', 'done'],
    [{ ...open, target: 'localhost:3000' }, 'fast lane: open (navigate)', 'done'],
    [{ ...open, intent: 'read', done: false }, 'fast lane: open (read)', 'continue'],
    [{ ...open, done: false }, 'fast lane: none (navigate) refused not_done', 'continue'],
    [{ ...open, target: 'shortcuts:run' }, 'fast lane: none (navigate) refused open_scheme', 'continue'],
    [{ ...answer, cites: [' [me1] ', 'me1'] }, 'fast lane: answer (answer from me1)', 'done'],
    [{ ...answer, cites: ['me'] }, 'fast lane: none (answer from me) refused cites_live:me', 'continue'],
    [{ ...answer, cites: [] }, 'fast lane: none (answer) refused uncited', 'continue'],
    [
      { ...answer, input: '{"partial":true}' },
      'fast lane: none (answer from knowledge) refused partial',
      'continue',
    ],
    [
      { ...answer, tool: 'service', target: 'web search' },
      'fast lane: none (answer from knowledge) refused service_name',
      'continue',
    ],
  ])('%j reads as %s', (given, reading, next) => {
    const plan = fastPlanOf(given, { card: '[me1] lives in Lima' })
    expect(plan).toMatchObject({ reading, next })
    expect(plan.steps).toHaveLength(reading.includes('none') ? 0 : 1)
  })

  it('checks the expected address only when it is a single one', () => {
    expect(fastPlanOf({ ...open, expect: ' https://a.test/x ' }).steps[0]!.done_when).toMatchObject([
      { value: 'https://a.test/x' },
    ])
    expect(fastPlanOf({ ...open, expect: 'https://a.test or so' }).steps[0]!.done_when).toEqual([])
  })

  // The 601 letters are one over the limit for say, and '[]' parses but is no object.
  it.each([{ tool: 'run' }, { input: '[]' }, { done: 'yes' }, { say: 'x'.repeat(601) }])(
    'is invalid with %j',
    async (fault) => {
      const result = await call(async () => reply(200, { body: { plan: { ...open, ...fault } } }), {
        fast: true,
      })
      expect(result).toMatchObject({ ok: false, error: 'invalid' })
    },
  )
})

describe('the warmers', () => {
  function warmDeps(statuses: number[], Authorization = 'Bearer user') {
    const fetch = vi.fn<typeof globalThis.fetch>(async () => new Response(null, { status: statuses.shift() }))
    return {
      fetch,
      endpoint: () => 'https://a.test/loop',
      headers: async () => ({ Authorization }),
      body: () => ({}),
    }
  }
  // The second call comes while the first is still under way, so it must not send again; the 1 ms
  // lets the promises settle.
  async function warmTwice(warm: () => void) {
    warm()
    warm()
    await vi.advanceTimersByTimeAsync(1)
  }

  it('wakes the function once a period, also after a failure', async () => {
    const deps = warmDeps([500, 200])
    const warm = createEdgeWarm(deps)
    await warmTwice(warm)
    await warmTwice(warm)
    // The 500 does not open the way for another try within the period: four calls made one fetch.
    expect(deps.fetch).toHaveBeenCalledTimes(1)
    await vi.advanceTimersByTimeAsync(EDGE_WARM_EVERY_MS)
    await warmTwice(warm)
    expect(deps.fetch).toHaveBeenCalledTimes(2)
  })

  it('warms the cache until one call succeeds', async () => {
    const deps = warmDeps([500, 200])
    const warm = createPlannerCacheWarm(deps)
    for (let round = 0; round < 3; round++) await warmTwice(warm)
    // Three rounds make two fetches: the 500 lets the second round try again, and its 200 stops
    // the third.
    expect(deps.fetch.mock.calls.map(([url]) => url)).toEqual(Array(2).fill('https://a.test/loop?warm=1'))
  })

  it('sends nothing while signed out', async () => {
    const deps = warmDeps([], '')
    await warmTwice(createPlannerCacheWarm(deps))
    expect(deps.fetch).not.toHaveBeenCalled()
  })
})
