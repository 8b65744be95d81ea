/*
 * Measures how quickly the app types, stops and clicks on the practice Mac, and returns figures
 * with their limits. The scripted model holds back the end of a reply, so a measurement can start
 * at the moment that reply is released. Time that the practice Mac itself needs to answer is taken
 * from the typing start and the click, to leave the app's own share. The clicks are also compared
 * with plain Playwright doing the same work on a copy of the screen. Typing and clicks run one
 * after the other, each in a new world.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import { systemFontEnvironment } from '../practice/mac/chromium/fonts.ts'
import { findChromium, screenSize } from '../practice/mac/chromium/launch.ts'
import type { ToolCall } from '../practice/model/replies.ts'
import type { ScriptedModel } from '../practice/model/server.ts'
import type { Person } from '../practice/person.ts'
import type { Figure } from '../scripts/figure.ts'
import { TURN_LONG_EDGE } from '../src/main/agent/computer-use/hands/frames.ts'
import type { Rectangle } from '../src/platform/screen.ts'
import { actionSettlePolicy } from '../src/shared/effect-wait/settle-policy.ts'
import { click } from './bench.testing.ts'
import { type BenchWorld, inBenchWorld, median } from './bench-world.testing.ts'
import { ANSWER_PROBE, msOutside, preciseNow, readMacAnswers, type Span } from './mac-answers.testing.ts'

const ROUNDS = 7
const STEP_TIMEOUT_MS = 20_000
/**
 * Makes 950 characters, 19 for each of the 50 repeats, so that Stop comes while there is still
 * text to type.
 */
const TEXT = 'many words to type '.repeat(50)

const BUTTON = '.notes aside header button'
const CLICK_RATIO_MAX = 1.5
/** The two that are compared to see that the screen stands still, and the one for the model. */
const PICTURES = 3
const FINISH = [{ name: 'finish', input: { wrap_up: 'Done.' } }]

/**
 * Polls until the test gives something truthy. After the time limit the pause rejects, so a step
 * that hangs fails the benchmark.
 */
async function until(test: () => unknown, pollMs = 20): Promise<void> {
  const signal = AbortSignal.timeout(STEP_TIMEOUT_MS)
  while (!(await test())) await sleep(pollMs, undefined, { signal })
}

const inIsland = (person: Person, script: string) => person.call('runInPage', { page: 'island.html', script })

/** Queues a tool call whose last byte is held back. Returns the function that sends it. */
function holdCall(model: ScriptedModel, call: ToolCall): () => void {
  // The promise stays open until the returned function is called, and the model keeps the reply
  // unfinished for as long.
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
  // Without this wait, the first letters could go to whatever had the focus before the island's
  // field.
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
  // Empties the page's own array in place, because the listener keeps adding to it. Times from an
  // earlier round would otherwise count as the first input.
  await person.call('run', { script: 'keyTimes.length = 0' })
  const lastByteAt = Date.now()
  release()
  // More than five inputs show that the typing is well under way before it is stopped.
  await until(async () => (await keyTimes()).length > 5)
  // Clicks and reads the clock in one script, so that the way back from the page is not counted as
  // time to stop.
  const stopAt = await inIsland(
    person,
    `(document.querySelector('button[aria-label=Stop]').click(), Date.now())`,
  )
  // Leaves time for late inputs to arrive, since the last one decides the figure.
  await sleep(1000)
  const times = await keyTimes()
  // If the last input came before Stop, the difference is negative and counts as 0: an input at
  // 1000 and Stop at 1012 give 0, not -12.
  return { toFirst: { from: lastByteAt, to: times[0]! }, stopMs: Math.max(0, times.at(-1)! - Number(stopAt)) }
}

/** Times each click from its last byte until the model has the next screenshot. */
async function timeClicks({ person, model }: BenchWorld): Promise<Span[]> {
  const run = <Value>(script: string) => person.call('run', { script }) as Promise<Value>
  const noteCount = () => run<number>(`document.querySelectorAll('.notes [role=row]').length`)
  const box = await run<Rectangle>(`document.querySelector('${BUTTON}').getBoundingClientRect().toJSON()`)
  // The model points in a picture whose long edge is TURN_LONG_EDGE, not in screen points. If that
  // edge were 1000 on a screen 2000 wide, the scale would be 0.5, and a button centred at x 300
  // would be clicked at 150.
  const scale = TURN_LONG_EDGE / screenSize.width
  const coordinate = [box.x + box.width / 2, box.y + box.height / 2].map((side) => Math.round(side * scale))
  const before = await noteCount()
  model.reset()
  // Queues all clicks before the ask, in order, so the release at an index belongs to the reply at
  // that index.
  const releases = Array.from({ length: ROUNDS }, () =>
    holdCall(model, { name: 'left_click', toolset: 'computer', input: { coordinate } }),
  )
  model.queue({ kind: 'hands', calls: FINISH })
  await ask(person, 'Press the new note button in Notes')
  const clicks = []
  for (const [done, release] of releases.entries()) {
    await untilModelAnswers(model, done + 1)
    const from = preciseNow()
    release()
    // The next request carries the new screenshot. For the first click, done is 0, so this waits
    // for the second request. It polls every 2 ms, because the default of 20 would blur the time.
    await until(() => model.requests('hands').length > done + 1, 2)
    clicks.push({ from, to: preciseNow() })
  }
  const clicked = (await noteCount()) - before
  // Each click makes a note, so the count shows whether they all had an effect. Times of clicks
  // that missed would mean nothing.
  if (clicked !== ROUNDS) throw new Error(`Only ${clicked} of ${ROUNDS} clicks arrived.`)
  return clicks
}

/** Times a click on the same button and as many pictures, in a copy of the practice Mac's screen. */
async function timeBaselineClicks(person: Person, folder: string): Promise<number[]> {
  // Copies the style rules and the markup into one page, so the baseline draws the same screen
  // without its scripts.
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
      // Takes as many pictures as the app needs for a click, so that both sides do comparable
      // work.
      for (let taken = 0; taken < PICTURES; taken++) await page.screenshot({ type: 'jpeg' })
      times.push(performance.now() - startedAt)
    }
    return times
  } finally {
    await browser.close()
  }
}

async function typingFigures({ person, model, printed }: BenchWorld): Promise<Figure[]> {
  // Listens in the capture phase on the window, so inputs in any field of the page are noted, even
  // if the field stops the event.
  const script = `window.keyTimes = []; addEventListener('input', () => keyTimes.push(Date.now()), true)`
  await person.call('run', { script })
  const rounds = []
  for (let round = 1; round <= ROUNDS; round++) rounds.push(await timeTyping(person, model, round))
  const answers = readMacAnswers(printed())
  return [
    {
      name: 'From a tool call’s last byte to its first input, less the practice Mac’s answers',
      value: median(rounds.map(({ toFirst }) => msOutside(toFirst, answers))),
      unit: 'ms',
      limit: 20,
    },
    {
      name: 'From Stop to the last input',
      value: median(rounds.map(({ stopMs }) => stopMs)),
      unit: 'ms',
      limit: 50,
    },
  ]
}

async function clickFigures(world: BenchWorld): Promise<Figure[]> {
  const { person, userData, printed } = world
  const against = { name: 'playwright-core', value: median(await timeBaselineClicks(person, userData)) }
  const clicks = await timeClicks(world)
  // The app waits this long on purpose for the screen to become quiet, so the time is not charged
  // to its speed.
  const { quietMs } = actionSettlePolicy('click', { hasAxOrNotify: true })
  const answers = readMacAnswers(printed())
  function ownMs(click: Span): number {
    // Only pictures that began after the click count, as earlier ones belong to the observation
    // before it.
    const pictures = answers.filter(({ command, from }) => command === 'captureScreen' && from > click.from)
    const { to } = pictures[0]!
    // The quiet time is placed right after the first picture. If that ends at 140 and quietMs is
    // 100, then 140 to 240 is left out. It is passed along with the Mac's answers as one more span
    // to leave out.
    return msOutside(click, [...answers, { from: to, to: to + quietMs }])
  }
  const value = median(clicks.map(ownMs))
  const name = `A whole click with its observation, less the practice Mac’s answers and ${quietMs} ms of quiet`
  // The limit follows the baseline of the same run, so it moves with the speed of the machine: a
  // baseline of 200 ms allows 300.
  return [{ name, value, unit: 'ms', against, limit: Math.round(against.value * CLICK_RATIO_MAX) }]
}

/** Measures in a new world with Notes open. */
const withNotes = (measure: (world: BenchWorld) => Promise<Figure[]>) =>
  inBenchWorld(async (world) => {
    await world.person.call('openApp', { name: 'Notes' })
    return measure(world)
  }, ANSWER_PROBE)

export default async function measureActs(): Promise<Figure[]> {
  // The second measurement starts only when the first is done, so they do not slow each other.
  return [...(await withNotes(typingFigures)), ...(await withNotes(clickFigures))]
}
