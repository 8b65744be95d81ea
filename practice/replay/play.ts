/** Makes a case's asks as a person would, until they have ended or the model lacks a reply. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { loggedAsks } from '../action-log.ts'
import { controlJarn, retry } from '../jarn-controls.ts'
import type { Person } from '../person.ts'
import type { WrittenModel } from './written-model.ts'

const POLL_MS = 150
/** Requests that start together are saved together, and a quicker reply may still make one needless. */
const GATHER_MS = 2000
/** For two seconds after an ask the focus guard would take the keyboard from the next one. */
const SETTLE_MS = 2500
/** An ask that Jarn answers by itself never reaches the action log. */
const LOG_WAIT_MS = 8000
/** On a busy machine the log of an ask that has called the model reaches the disk late. */
const BUSY_LOG_WAIT_MS = 40_000
const ASK_LIMIT_MS = 100_000
/** A walkthrough waits for the effect of a click before it asks for the next step. */
const STEP_WAIT_MS = 8000
const ISLAND_BUSY = `document.querySelector('[aria-label=Working], [aria-label=Listening]') !== null`
const SYSTEM_ASKS = `[...document.querySelectorAll('.alert button')].some((each) => each.innerText === 'Allow')`

/** After this long, a hasty person makes the next ask. */
const HASTE_MS = 500

export interface ReplayCase {
  /**
   * The ask, then its follow-ups. One that begins with "+" does not wait for the end of the ask before it.
   * "*type TEXT" and "*press KEYS" are what the person does in the front window instead of asking.
   */
  say: string[]
  spoken: boolean
  /** The answer to each card in turn; the last one repeats. Other words than yes and no are typed. */
  card: string | string[]
  /** The names of what the person clicks afterwards, each once a walkthrough names it. */
  click?: string[]
}

/** Returns what was said and shown, line by line. */
export async function play(
  { say, spoken, card, click = [] }: ReplayCase,
  { person, model, userData }: { person: Person; model: WrittenModel; userData: string },
): Promise<string[]> {
  const jarn = controlJarn(() => person)
  const transcript: string[] = []
  const cardAnswers = [card].flat()
  let shown = new Set<string>()
  let logRead = 0

  /** Notes who has taken the words since the last call: an open question, an area of the page, the running ask or the planner. */
  function noteTakers() {
    const log = readFileSync(join(userData, 'logs/jarn-desktop.log'), 'utf8')
    const takers = [...log.slice(logRead).matchAll(/\[jarn-intake\] (taken by [\w-]+(?: [\w-]+)*)/g)]
    logRead = log.length
    transcript.push(...takers.map(([, taker]) => `(${taker})`))
  }

  async function noteIsland() {
    const before = shown
    shown = new Set((await jarn.island()).split('\n').map((line) => line.trim()))
    transcript.push(...[...shown].filter((line) => line && !before.has(line)))
  }

  async function speak(text: string) {
    await retry(async () => {
      if ((await jarn.keysHealth()) !== 'ok') throw new Error('The talk keys do not work.')
    })
    await jarn.holdKeys()
    await person.call('say', { text })
    await jarn.releaseKeys()
  }

  /** Returns how the ask ended, or nothing when a reply is missing. */
  async function follow(askedAt: number): Promise<string | undefined> {
    const sentAt = Date.now()
    let busyAt = sentAt
    while (Date.now() - sentAt < ASK_LIMIT_MS) {
      await sleep(POLL_MS)
      await noteIsland()
      if (model.unanswered().length > 0 && Date.now() - model.lastRequestAt() > GATHER_MS) return undefined
      const entries = loggedAsks(userData).filter(({ at, t }) => at >= askedAt && t !== 'forgotten')
      // An ask that the typed answer to a card has replaced ends too.
      const started = entries.filter((entry) => entry.t === 'ask').map(({ ask_id }) => ask_id)
      const end = entries.filter((entry) => entry.t === 'end').find(({ ask_id }) => started.includes(ask_id))
      if (end) return end.status
      if (await jarn.run('island.html', ISLAND_BUSY)) busyAt = Date.now()
      const logWaitMs = model.lastRequestAt() > askedAt ? BUSY_LOG_WAIT_MS : LOG_WAIT_MS
      if (entries.length === 0 && Date.now() - busyAt > logWaitMs) return 'no task was started'
      if (await person.call('run', { script: SYSTEM_ASKS })) {
        await jarn.press('Allow', '.alert')
        transcript.push('> Allow')
        continue
      }
      const buttons = await jarn.cardButtons()
      if (!buttons) continue
      await noteIsland()
      const reply = cardAnswers.length > 1 ? cardAnswers.shift()! : cardAnswers[0]!
      transcript.push(`> ${reply}`)
      if (reply === 'yes' || reply === 'no') await jarn.press(buttons[reply === 'yes' ? 0 : 1], 'island.html')
      else {
        askedAt = Date.now()
        await jarn.ask(reply)
      }
    }
    return 'still running'
  }

  /** Returns false when a reply is missing. A walkthrough calls the model after its ask has ended. */
  async function settle(quietMs = SETTLE_MS): Promise<boolean> {
    const since = Date.now()
    while (Date.now() - Math.max(since, model.lastRequestAt()) < quietMs) {
      await sleep(POLL_MS)
      await noteIsland()
    }
    return model.unanswered().length === 0
  }

  for (const [index, text] of say.entries()) {
    model.beginAsk(index + 1)
    transcript.push(`> ${text}`)
    const [, act, what = ''] = /^\*(type|press) (.+)$/.exec(text) ?? []
    if (act) {
      await (act === 'type'
        ? person.call('typeText', { text: what })
        : person.call('pressKeys', { keys: what }))
      await settle()
      continue
    }
    const askedAt = Date.now()
    const isWorking = text.startsWith('+') || (await jarn.run('island.html', ISLAND_BUSY))
    const words = JSON.stringify(text.replace(/^\+/, ''))
    // The working island has no text field. The character's field sends its text in the same way.
    if (isWorking && !spoken) await jarn.run('island.html', `jarnIsland.submitAsk(${words})`)
    else await (spoken ? speak(text) : jarn.ask(text))
    if (say[index + 1]?.startsWith('+')) {
      await sleep(HASTE_MS)
      continue
    }
    const status = await follow(askedAt)
    if (!status) {
      noteTakers()
      return transcript
    }
    const guided = model.calls().some((name) => name.includes('guide_'))
    const settled = await settle(guided ? STEP_WAIT_MS : SETTLE_MS)
    noteTakers()
    transcript.push(`[${status}]`)
    if (!settled) return transcript
  }
  for (const name of click) {
    await retry(async () => {
      if (!(await jarn.island()).includes(name)) throw new Error(`The island does not name ${name}.`)
    })
    await jarn.press(name, 'body')
    transcript.push(`> click ${name}`)
    if (!(await settle(STEP_WAIT_MS))) break
  }
  return transcript
}
