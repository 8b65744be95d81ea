/*
 * Measures how quickly Jarn handles a typed ask, and for how long its main thread is blocked
 * meanwhile. Three observers take part: a script in the island notes the Enter key and the drawn
 * answer, a channel listener in this process notes the planner's request and the end of its reply,
 * and a probe inside Jarn prints busy stretches of its event loop. They all read Date.now() on one
 * machine, so their times can be subtracted from each other. The asks run one after another, and
 * their times are reduced to two medians and one maximum.
 */
import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'
import type { ScriptedModel } from '../practice/model/server.ts'
import type { Person } from '../practice/person.ts'
import type { Figure } from '../scripts/figure.ts'
import { untilAborted } from '../src/shared/util/until-aborted.ts'
import { answerWith } from './asks.testing.ts'
import { inBenchWorld, median, typeAsk } from './bench-world.testing.ts'

/**
 * With an odd count, the middle value is one that was really measured.
 */
const ASKS = 11
const ASK_TIMEOUT_MS = 30_000
/**
 * Node publishes here only for HTTP servers in the same process, so the scripted model has to run
 * inside the bench's own process.
 */
const REQUEST_START = 'http.server.request.start'

/**
 * Loaded into Jarn's main process: prints for how long its event loop was busy between two ticks. While the machine itself
 * stands still, the loop is idle.
 */
const TICK_PROBE = `
  import { isMainThread } from 'node:worker_threads'
  const now = () => ({ at: Date.now(), idle: performance.eventLoopUtilization().idle })
  let last = now()
  if (isMainThread) setInterval(() => {
    const tick = now()
    const busyMs = Math.round(tick.at - last.at - (tick.idle - last.idle))
    if (busyMs > 4) console.log('tick-gap', last.at, busyMs)
    last = now()
  }, 2).unref()`

/** Notes in the island when Enter goes down, and when a frame with the answer has been drawn. */
const watchIsland = (answer: string) => `void (window.benchTimes = new Promise((resolve) => {
  let enterAt
  addEventListener('keydown', ({ key }) => { if (key === 'Enter') enterAt = Date.now() }, { capture: true })
  const observer = new MutationObserver(() => {
    if (!document.body.textContent.includes(${JSON.stringify(answer)})) return
    observer.disconnect()
    requestAnimationFrame(() => setTimeout(() => resolve({ enterAt, drawnAt: Date.now() })))
  })
  observer.observe(document.body, { subtree: true, childList: true, characterData: true })
}))`

async function timeAsk(person: Person, model: ScriptedModel, round: number) {
  const inIsland = (script: string) => person.call('runInPage', { page: 'island.html', script })
  const answer = `Planet ${round} is made of rock.`
  // If no request is seen, NaN carries through to the differences, where a zero could pass for a
  // real time.
  const call = { requestAt: Number.NaN, lastByteAt: Number.NaN }
  let largestBytes = 0
  const onRequest = (message: unknown) => {
    const { request, response } = message as { request: IncomingMessage; response: ServerResponse }
    if (request.method !== 'POST' || !request.url?.endsWith('/desktop-loop/loop')) return
    // The planner's request is larger than those of the small calls that run beside it.
    const bytes = Number(request.headers['content-length'])
    // With requests of 900, 4000 and 700 bytes, requestAt ends up as the time of the second. One
    // of equal size replaces the one before it.
    if (bytes < largestBytes) return
    largestBytes = bytes
    call.requestAt = Date.now()
    response.once('finish', () => {
      // Compared again when the reply ends, because a larger request may have arrived in the
      // meantime. In that case this reply is not the planner's.
      if (bytes === largestBytes) call.lastByteAt = Date.now()
    })
  }
  subscribe(REQUEST_START, onRequest)
  model.queue(answerWith(answer))
  await typeAsk(person, `What is planet number ${round} made of?`, watchIsland(answer))
  // Resolves in a timeout that is set from an animation frame, so after the frame with the answer
  // has been rendered.
  const page = (await inIsland('window.benchTimes')) as { enterAt: number; drawnAt: number }
  unsubscribe(REQUEST_START, onRequest)
  // Half a second of the work that follows the answer counts as part of the ask, since endedAt is
  // taken after it.
  await sleep(500)
  return { ...call, ...page, endedAt: Date.now() }
}

export default function measureAsks(): Promise<Figure[]> {
  return inBenchWorld(async ({ person, model, printed }) => {
    await person.call('openApp', { name: 'Notes' })
    const asks = []
    // Rounds must not overlap: they share the model's queue, and each listener would see the
    // other's requests.
    for (let round = 1; round <= ASKS; round++)
      asks.push(await untilAborted(timeAsk(person, model, round), AbortSignal.timeout(ASK_TIMEOUT_MS)))

    // The busy time is the time between two ticks less the idle time within it. Ticks 12 ms apart
    // with 3 ms idle print 9, while results of 4 or less are not printed.
    const gaps = [...printed().matchAll(/tick-gap (\d+) (\d+)/g)].map(([, at, ms]) => ({
      at: Number(at),
      ms: Number(ms),
    }))
    // A gap belongs to the ask during which it began. With enterAt 1000, a gap that starts at 990
    // is left out, even if it lasts 50 ms. Without any gaps, the figure becomes 0.
    const blockedMs = asks.flatMap(({ enterAt, endedAt }) =>
      gaps.filter(({ at }) => at >= enterAt && at <= endedAt).map(({ ms }) => ms),
    )
    const figure = (name: string, value: number, limit: number) => ({ name, value, unit: 'ms', limit })
    return [
      figure(
        'From Enter to the planner’s request',
        median(asks.map((ask) => ask.requestAt - ask.enterAt)),
        75,
      ),
      figure(
        'From the answer’s last byte to its picture',
        median(asks.map((ask) => ask.drawnAt - ask.lastByteAt)),
        50,
      ),
      figure('The main thread’s longest block during an ask', Math.max(0, ...blockedMs), 50),
    ]
  }, TICK_PROBE)
}
