import { once } from 'node:events'
import { mkdtempSync, openSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { type ScriptedModel, startScriptedModel } from '../practice/model/server.ts'
import { type Person, sitDownWhenReady, startPractice, untilPainted } from '../practice/person.ts'
import { startPracticeService } from '../practice/service/service.ts'
import type { Figure } from '../scripts/figure.ts'
import { build, projectRoot } from '../scripts/prepare.ts'
import { click } from './bench.testing.ts'

const ROUNDS = 7
const STEP_TIMEOUT_MS = 20_000
const ACCOUNT = { email: 'bench@practice.example', password: 'a good secret' }
const TEXT = 'many words to type '.repeat(50)

const median = (times: number[]) => times.toSorted((a, b) => a - b)[times.length >> 1]!

async function until(test: () => unknown): Promise<void> {
  const signal = AbortSignal.timeout(STEP_TIMEOUT_MS)
  while (!(await test())) await sleep(20, undefined, { signal })
}

/** Lets the model type a long text, and stops it. */
async function timeTyping(person: Person, model: ScriptedModel, round: number) {
  const inIsland = (script: string) => person.call('runInPage', { page: 'island.html', script })
  const keyTimes = () => person.call('run', { script: 'keyTimes' }) as Promise<number[]>
  const { promise: holdUntil, resolve: release } = Promise.withResolvers<void>()
  model.reset()
  model.queue({
    kind: 'hands',
    holdUntil,
    calls: [{ name: 'type', toolset: 'computer', input: { text: TEXT } }],
  })

  for (const selector of ['.tray button', '[role=menu] button']) await click(person, selector)
  await until(() => inIsland(`document.hasFocus() && document.activeElement.matches('input, textarea')`))
  await person.call('typeText', { text: `Type round ${round} into Notes\n` })
  await until(() => model.requests('hands').length > 0)
  // A model takes at least this long, so no read of the observation is still cached.
  await sleep(1000)
  await person.call('run', { script: 'keyTimes.length = 0' })
  const lastByteAt = Date.now()
  release()
  await until(async () => (await keyTimes()).length > 5)
  const stopAt = await inIsland(`(document.querySelector('button[aria-label=Stop]').click(), Date.now())`)
  await sleep(1000)
  const times = await keyTimes()
  return { firstMs: times[0]! - lastByteAt, stopMs: Math.max(0, times.at(-1)! - Number(stopAt)) }
}

export default async function measureActs(): Promise<Figure[]> {
  build()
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
  } finally {
    world.kill()
    await ended
    await Promise.all([service.close(), model.close()])
    rmSync(folder, { recursive: true })
  }
}
