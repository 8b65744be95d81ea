import { setTimeout as sleep } from 'node:timers/promises'
import { loggedAsk } from '../practice/action-log.ts'
import { controlJarn } from '../practice/jarn-controls.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { answerWith } from './asks.testing.ts'
import { type BenchWorld, LAST_WORDS_MS, median } from './bench-world.testing.ts'
import { msOutside, readMacAnswers } from './mac-answers.testing.ts'

/** For two seconds after an act the focus guard would take the keyboard from the next ask. */
const AFTER_ACT_MS = 2200
/** Longer than nearly every ask takes. */
const ASK_MS = 2000
/** Far longer than an ask takes, so that a busy machine does not end the run. */
const ASK_TIMEOUT_MS = 120_000

/** The kinds of asks, which take turns. */
const KINDS = 4

/** The mean of each kind's median, because a single slow ask tells more of the machine than of Jarn. */
export function typical(times: readonly number[]): number {
  const medians = Array.from({ length: KINDS }, (_, kind) =>
    median(times.filter((_time, index) => index % KINDS === kind)),
  )
  return medians.reduce((total, each) => total + each, 0) / KINDS
}

export type DayAsks = ReturnType<typeof createDayAsks>

/** Makes the asks of a long day: a question, a note, two apps to open and a text to type, in turn. */
export function createDayAsks({ person, model, userData, printed }: BenchWorld) {
  const jarn = controlJarn(() => person)
  const times: number[] = []
  let failed = 0

  /**
   * Returns the time from the ask's start to its end, by the action log. With the `ANSWER_PROBE`, the answers of the
   * practice Mac are left out: one page draws its whole screen, so every window more slows each of them.
   */
  async function say(said: string): Promise<number> {
    const askedAt = Date.now()
    await jarn.ask(said, { pauseMs: LAST_WORDS_MS })
    const typedAt = Date.now()
    const logged = () => loggedAsk(userData, said).filter(({ at }) => at >= askedAt)
    const endOf = () => entriesOf(logged(), 'end')[0]
    // Not while the ask runs: reading the log would hold up the model and the service, which run in this process.
    do await sleep(ASK_MS)
    while (!endOf() && Date.now() < askedAt + ASK_TIMEOUT_MS)
    const end = endOf()
    const status = end?.status ?? 'not ended'
    const span = end && { from: logged()[0]!.at, to: end.at }
    const tookMs = span ? Math.round(msOutside(span, readMacAnswers(printed()))) : ASK_TIMEOUT_MS
    if (status !== 'done') failed++
    console.error(`${status} in ${tookMs} ms, typed in ${typedAt - askedAt} ms: ${said}`)
    return tookMs
  }

  async function askNext(): Promise<void> {
    const number = times.length
    const acts = number % KINDS >= 2
    const said = [
      `What is planet number ${number} made of?`,
      `Note that the code word of day ${number} is plum`,
      `Open ${number % 8 === 2 ? 'Calculator' : 'Chat'} then open Notes`,
      `Type w${number} into Notes`,
    ][number % KINDS]!
    model.reset()
    if (number % KINDS === 0) model.queue(answerWith(`Planet ${number} is made of rock.`))
    times.push(await say(said))
    if (acts) await sleep(AFTER_ACT_MS)
  }

  return {
    say,
    /** What each of the day's asks took. */
    times,
    failed: () => failed,
    /** Makes the next asks, and returns what each took. */
    async ask(count: number): Promise<number[]> {
      const from = times.length
      while (times.length < from + count) await askNext()
      return times.slice(from)
    },
  }
}
