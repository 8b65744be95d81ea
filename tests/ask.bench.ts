import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import { once } from 'node:events'
import { mkdtempSync, openSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { type ScriptedModel, startScriptedModel } from '../practice/model/server.ts'
import { type Person, sitDownWhenReady, startPractice, untilPainted } from '../practice/person.ts'
import { startPracticeService } from '../practice/service/service.ts'
import type { Figure } from '../scripts/figure.ts'
import { build, projectRoot } from '../scripts/prepare.ts'
import { untilAborted } from '../src/shared/util/until-aborted.ts'
import { answerWith } from './asks.testing.ts'
import { click } from './bench.testing.ts'

const ASKS = 11
const ASK_TIMEOUT_MS = 30_000
const ACCOUNT = { email: 'bench@practice.example', password: 'a good secret' }
const REQUEST_START = 'http.server.request.start'

/** Loaded into Jarn's main process: prints each gap between two ticks of its event loop. */
const TICK_PROBE = `
  import { isMainThread } from 'node:worker_threads'
  let last = Date.now()
  if (isMainThread) setInterval(() => {
    if (Date.now() - last > 4) console.log('tick-gap', last, Date.now() - last)
    last = Date.now()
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

const median = (times: number[]) => times.toSorted((a, b) => a - b)[times.length >> 1]!

async function timeAsk(person: Person, model: ScriptedModel, round: number) {
  const inIsland = (script: string) => person.call('runInPage', { page: 'island.html', script })
  const answer = `Planet ${round} is made of rock.`
  const call = { requestAt: Number.NaN, lastByteAt: Number.NaN }
  const onRequest = (message: unknown) => {
    const { request, response } = message as { request: IncomingMessage; response: ServerResponse }
    if (request.method !== 'POST' || !request.url?.endsWith('/desktop-loop/loop')) return
    call.requestAt = Date.now()
    response.once('finish', () => {
      call.lastByteAt = Date.now()
    })
  }
  subscribe(REQUEST_START, onRequest)
  model.queue(answerWith(answer))
  for (const selector of ['.tray button', '[role=menu] button']) await click(person, selector)
  while (!(await inIsland(`document.hasFocus() && document.activeElement.matches('input, textarea')`)))
    await sleep(25)
  await inIsland(watchIsland(answer))
  await person.call('typeText', { text: `What is planet number ${round} made of?` })
  // The time that a person needs to finish a sentence, during which Jarn reads the desktop.
  await sleep(500)
  await person.call('pressKeys', { keys: 'enter' })
  const page = (await inIsland('window.benchTimes')) as { enterAt: number; drawnAt: number }
  unsubscribe(REQUEST_START, onRequest)
  await sleep(500)
  return { ...call, ...page, endedAt: Date.now() }
}

export default async function measureAsks(): Promise<Figure[]> {
  build()
  const folder = mkdtempSync(join(tmpdir(), 'jarn-ask-'))
  const [printed, probe, worldFolder] = [
    join(folder, 'printed.txt'),
    join(folder, 'probe.mjs'),
    join(folder, 'world'),
  ]
  writeFileSync(probe, TICK_PROBE)
  const model = await startScriptedModel()
  const service = await startPracticeService({
    port: 0,
    folder: join(folder, 'service'),
    log() {},
    model: model.settings,
  })
  await service.accounts.provision(ACCOUNT.email, ACCOUNT.password)
  const world = startPractice({
    folder: worldFolder,
    jarn: `"${process.execPath}" --import "${pathToFileURL(probe)}" "${join(projectRoot, 'out/main/chromium.js')}"`,
    headless: true,
    ready: true,
    servicePort: 0,
    output: openSync(printed, 'a'),
    environment: {
      JARN_SUPABASE_URL: `http://127.0.0.1:${service.port}`,
      JARN_DEV_AUTOSIGNIN_EMAIL: ACCOUNT.email,
      JARN_DEV_AUTOSIGNIN_PASSWORD: ACCOUNT.password,
    },
  })
  const ended = once(world, 'exit')
  try {
    const person = await sitDownWhenReady(worldFolder, world)
    for (const page of ['index.html', 'island.html']) await untilPainted(person, page)
    await person.call('openApp', { name: 'Notes' })
    const asks = []
    for (let round = 1; round <= ASKS; round++)
      asks.push(await untilAborted(timeAsk(person, model, round), AbortSignal.timeout(ASK_TIMEOUT_MS)))

    const gaps = [...readFileSync(printed, 'utf8').matchAll(/tick-gap (\d+) (\d+)/g)].map(([, at, ms]) => ({
      at: Number(at),
      ms: Number(ms),
    }))
    const blockedMs = asks.flatMap(({ enterAt, endedAt }) =>
      gaps.filter(({ at }) => at >= enterAt && at <= endedAt).map(({ ms }) => ms),
    )
    const figure = (name: string, value: number, limit: number) => ({ name, value, unit: 'ms', limit })
    return [
      figure(
        'From Enter to the planner’s request',
        median(asks.map((ask) => ask.requestAt - ask.enterAt)),
        100,
      ),
      figure(
        'From the answer’s last byte to its picture',
        median(asks.map((ask) => ask.drawnAt - ask.lastByteAt)),
        50,
      ),
      figure('The main thread’s longest block during an ask', Math.max(0, ...blockedMs), 50),
    ]
  } finally {
    world.kill()
    await ended
    await Promise.all([service.close(), model.close()])
    rmSync(folder, { recursive: true })
  }
}
