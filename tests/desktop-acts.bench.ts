import { once } from 'node:events'
import { mkdtempSync, openSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import { systemFontEnvironment } from '../practice/mac/chromium/fonts.ts'
import { findChromium, screenSize } from '../practice/mac/chromium/launch.ts'
import type { ToolCall } from '../practice/model/replies.ts'
import { type ScriptedModel, startScriptedModel } from '../practice/model/server.ts'
import { type Person, sitDownWhenReady, startPractice, untilPainted } from '../practice/person.ts'
import { startPracticeService } from '../practice/service/service.ts'
import type { Figure } from '../scripts/figure.ts'
import { build, projectRoot } from '../scripts/prepare.ts'
import { TURN_LONG_EDGE } from '../src/main/agent/computer-use/hands/frames.ts'
import type { Rectangle } from '../src/platform/screen.ts'
import { actionSettlePolicy } from '../src/shared/effect-wait/settle-policy.ts'
import { click } from './bench.testing.ts'

const ROUNDS = 7
const STEP_TIMEOUT_MS = 20_000
const ACCOUNT = { email: 'bench@practice.example', password: 'a good secret' }
const TEXT = 'many words to type '.repeat(50)

const BUTTON = '.notes aside header button'
const CLICK_RATIO_MAX = 1.5
const FINISH = [{ name: 'finish', input: { wrap_up: 'Done.' } }]

const median = (times: number[]) => times.toSorted((a, b) => a - b)[times.length >> 1]!

async function until(test: () => unknown, pollMs = 20): Promise<void> {
  const signal = AbortSignal.timeout(STEP_TIMEOUT_MS)
  while (!(await test())) await sleep(pollMs, undefined, { signal })
}

const inIsland = (person: Person, script: string) => person.call('runInPage', { page: 'island.html', script })

/** Queues a tool call whose last byte is held back. Returns the function that sends it. */
function holdCall(model: ScriptedModel, call: ToolCall): () => void {
  const { promise: holdUntil, resolve: release } = Promise.withResolvers<void>()
  model.queue({ kind: 'hands', holdUntil, calls: [call] })
  return release
}

/** Waits for the hands' request with this number. A model takes at least a second, so no read stays cached. */
async function untilModelAnswers(model: ScriptedModel, count: number): Promise<void> {
  await until(() => model.requests('hands').length >= count)
  await sleep(1000)
}

async function ask(person: Person, text: string): Promise<void> {
  for (const selector of ['.tray button', '[role=menu] button']) await click(person, selector)
  await until(() =>
    inIsland(person, `document.hasFocus() && document.activeElement.matches('input, textarea')`),
  )
  await person.call('typeText', { text: `${text}\n` })
}

/** Lets the model type a long text, and stops it. */
async function timeTyping(person: Person, model: ScriptedModel, round: number) {
  const keyTimes = () => person.call('run', { script: 'keyTimes' }) as Promise<number[]>
  model.reset()
  const release = holdCall(model, { name: 'type', toolset: 'computer', input: { text: TEXT } })
  await ask(person, `Type round ${round} into Notes`)
  await untilModelAnswers(model, 1)
  await person.call('run', { script: 'keyTimes.length = 0' })
  const lastByteAt = Date.now()
  release()
  await until(async () => (await keyTimes()).length > 5)
  const stopAt = await inIsland(
    person,
    `(document.querySelector('button[aria-label=Stop]').click(), Date.now())`,
  )
  await sleep(1000)
  const times = await keyTimes()
  return { firstMs: times[0]! - lastByteAt, stopMs: Math.max(0, times.at(-1)! - Number(stopAt)) }
}

/** Times each click from its last byte until the model has the next screenshot. */
async function timeClicks(person: Person, model: ScriptedModel): Promise<number[]> {
  const run = <Value>(script: string) => person.call('run', { script }) as Promise<Value>
  const noteCount = () => run<number>(`document.querySelectorAll('.notes [role=row]').length`)
  const box = await run<Rectangle>(`document.querySelector('${BUTTON}').getBoundingClientRect().toJSON()`)
  const scale = TURN_LONG_EDGE / screenSize.width
  const coordinate = [box.x + box.width / 2, box.y + box.height / 2].map((side) => Math.round(side * scale))
  const before = await noteCount()
  model.reset()
  const releases = Array.from({ length: ROUNDS }, () =>
    holdCall(model, { name: 'left_click', toolset: 'computer', input: { coordinate } }),
  )
  model.queue({ kind: 'hands', calls: FINISH })
  await ask(person, 'Press the new note button in Notes')
  const times = []
  for (const [done, release] of releases.entries()) {
    await untilModelAnswers(model, done + 1)
    const lastByteAt = performance.now()
    release()
    await until(() => model.requests('hands').length > done + 1, 2)
    times.push(performance.now() - lastByteAt)
  }
  const clicked = (await noteCount()) - before
  if (clicked !== ROUNDS) throw new Error(`Only ${clicked} of ${ROUNDS} clicks arrived.`)
  return times
}

/** Times a click on the same button and a screenshot, in a copy of the practice Mac's screen. */
async function timeBaselineClicks(person: Person, folder: string): Promise<number[]> {
  const script = `'<style>' + [...document.styleSheets].flatMap(({ cssRules }) => [...cssRules].map(({ cssText }) => cssText)).join('') + '</style>' + document.body.outerHTML`
  const html = `<!doctype html>${await person.call('run', { script })}`
  const browser = await chromium.launch({
    executablePath: findChromium(process.env),
    env: { ...process.env, ...systemFontEnvironment(folder) },
  })
  try {
    const page = await browser.newPage({ viewport: screenSize })
    await page.setContent(html)
    const times = []
    for (let round = 0; round < ROUNDS; round++) {
      const startedAt = performance.now()
      await page.click(BUTTON)
      await page.screenshot({ type: 'jpeg' })
      times.push(performance.now() - startedAt)
    }
    return times
  } finally {
    await browser.close()
  }
}

async function typingFigures(person: Person, model: ScriptedModel): Promise<Figure[]> {
  const script = `window.keyTimes = []; addEventListener('input', () => keyTimes.push(Date.now()), true)`
  await person.call('run', { script })
  const rounds = []
  for (let round = 1; round <= ROUNDS; round++) rounds.push(await timeTyping(person, model, round))
  const figure = (name: string, times: number[]) => ({ name, value: median(times), unit: 'ms', limit: 50 })
  return [
    figure(
      'From a tool call’s last byte to its first input',
      rounds.map(({ firstMs }) => firstMs),
    ),
    figure(
      'From Stop to the last input',
      rounds.map(({ stopMs }) => stopMs),
    ),
  ]
}

async function clickFigures(person: Person, model: ScriptedModel, folder: string): Promise<Figure[]> {
  const against = { name: 'playwright-core', value: median(await timeBaselineClicks(person, folder)) }
  const { quietMs } = actionSettlePolicy('click', { hasAxOrNotify: true })
  const name = `A whole click with its observation, less the fixed ${quietMs} ms of quiet`
  const value = median(await timeClicks(person, model)) - quietMs
  return [{ name, value, unit: 'ms', against, limit: Math.round(against.value * CLICK_RATIO_MAX) }]
}

/** Measures in a new world with Notes open. */
async function inWorld(measure: typeof clickFigures): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-acts-'))
  const worldFolder = join(folder, 'world')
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
    jarn: `"${process.execPath}" "${join(projectRoot, 'out/main/chromium.js')}"`,
    headless: true,
    ready: true,
    servicePort: 0,
    output: openSync(join(folder, 'printed.txt'), 'a'),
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
    return await measure(person, model, folder)
  } finally {
    world.kill()
    await ended
    await Promise.all([service.close(), model.close()])
    rmSync(folder, { recursive: true })
  }
}

export default async function measureActs(): Promise<Figure[]> {
  build()
  return [...(await inWorld(typingFigures)), ...(await inWorld(clickFigures))]
}
