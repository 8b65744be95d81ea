import { stripRequestWords } from '../../../../shared/asks/lead-ins.ts'
import { mayCountHours, NUM, parseDuration } from '../../../../shared/asks/times/duration.ts'
import { preciseDuration, timerCancelLine } from '../../../../shared/daily/timers/lines.ts'
import { isInterruptWord } from '../../../../shared/replies/short-lines.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { CANCEL_VERB, plainAsk } from './ask.ts'
import { hasName, setTimer, type TimerAnswer, type TimerBridge } from './carry-out.ts'

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS

const NAMED = phrase`(?:the|my|that|this) (?:(?:current|running|active|last) )?(?<name>\w+ (?:\w+ )?)?timer`
const WHICH = phrase`(?<named>${NAMED})|it|that`
const AMOUNT = phrase`[\w. -]+?`
const TAKES_BACK = phrase`(?:no|actually|wait|sorry|I meant?|I said) `
const AGAIN = phrase`^${TAKES_BACK}{0,2}`
const CHANGE = [
  phrase`${AGAIN}(?:make|change|switch) ${WHICH}(?: to| into| for)? (?<amount>${AMOUNT})(?: instead)?$`,
  phrase`${AGAIN}set ${WHICH} (?:to|for) (?<amount>${AMOUNT})$`,
  phrase`
  ^${TAKES_BACK}{1,3}(?:(?:set|start) )?
  (?:(?:an?|the|my) timer (?:for|to) (?<amount>${AMOUNT})|an? (?<amount>${AMOUNT}) timer)(?: instead)?$`,
  phrase`^${TAKES_BACK}{1,3}(?:in |for )?(?<amount>${AMOUNT})(?: instead)?$`,
  phrase`^(?<amount>${AMOUNT}) instead$`,
]
const ADD = [
  phrase`${AGAIN}add (?:another )?(?<amount>${AMOUNT})(?: more)?(?: to ${WHICH})?$`,
  phrase`${AGAIN}(?:give (?:me|it) )?(?:another (?<amount>${AMOUNT})|(?<amount>\w+ more(?: \w+)?))$`,
  phrase`${AGAIN}(?:extend|lengthen) ${WHICH}(?: by)? (?<amount>${AMOUNT})$`,
  phrase`${AGAIN}make ${WHICH} (?<amount>${AMOUNT}) longer$`,
]
const CANCEL_RE = phrase`
  ${AGAIN}(?:${CANCEL_VERB}|turn off)\s
  (?:it|that(?: one)?|(?:that|this|the|my) (?:timer|reminder|alarm)(?: (?:I|you) just (?:set|started))?)$`
/** After "how long is left?", they only end the talk about the timer. */
const TAKE_BACK_RE = phrase`${AGAIN}(?:cancel|never\s?mind)$`

/** "Wait five minutes" asks Jarn to wait, while "wait, five minutes" takes back what was said. */
const ASKS_TO_WAIT_RE = phrase`^wait (?:half|${NUM})\b`
/** "No, one second" asks for a moment. */
const MOMENT_RE = phrase`^(?:(?:an?|one) )?sec(?:ond)?$`

function readChange(ask: string) {
  // "No, wait a minute" names no length.
  if (isInterruptWord(ask) || ASKS_TO_WAIT_RE.test(stripRequestWords(ask))) return undefined
  const text = plainAsk(ask)
  const groupsOf = (patterns: RegExp[]) =>
    patterns.map((pattern) => pattern.exec(text)?.groups).find((groups) => groups !== undefined)
  const added = groupsOf(ADD)
  const groups = added ?? groupsOf(CHANGE)
  if (!groups) return undefined
  // As in "five more minutes".
  const amount = groups.amount!.replace(/ more\b/, '')
  // "Another one" is another timer.
  if (MOMENT_RE.test(amount) || (added && /^one$/i.test(amount))) return undefined
  return { amount, named: !!groups.named, name: groups.name?.trim(), adds: !!added }
}

/** A bare number counts in the unit in which the timer was set. */
function amountOf(words: string, adds: boolean, setMs: number): number | null {
  const inHours = setMs % HOUR_MS === 0 && !adds && mayCountHours(words, setMs / HOUR_MS)
  const unit = setMs < MINUTE_MS ? 'seconds' : inHours ? 'hours' : 'minutes'
  // "Another minute" has no number.
  return parseDuration(words) ?? parseDuration(`a ${words}`) ?? parseDuration(`${words} ${unit}`)
}

const cancelsIt = (text: string, isNew: boolean) => CANCEL_RE.test(text) || (isNew && TAKE_BACK_RE.test(text))

/** Whether words such as "make it 15" and "cancel it" change a timer, if a timer is what they are about. */
export function readsAsTimerChange(ask: string, isNew = false): boolean {
  const change = readChange(ask)
  return (
    cancelsIt(plainAsk(ask), isNew) ||
    (change !== undefined && amountOf(change.amount, change.adds, MINUTE_MS) !== null)
  )
}

/**
 * Changes a running timer, as in "make that fifteen" and "cancel it". Null when the ask is no such change. "It" and
 * "that" mean the timer that Jarn spoke of last, if any.
 */
export async function changeTimer(
  jarn: Pick<TimerBridge, 'setTimer' | 'cancelTimer' | 'listTimers'>,
  ask: string,
  latestId?: string,
  isNew = true,
): Promise<TimerAnswer | null> {
  const text = plainAsk(ask)
  if (latestId && cancelsIt(text, isNew)) {
    const result = await jarn.cancelTimer({ id: latestId })
    return result.canceled.length > 0 ? { ok: true, line: timerCancelLine(result) } : null
  }
  const change = readChange(ask)
  if (!change || !(change.named || latestId)) return null
  const { name, adds } = change
  const live = (await jarn.listTimers()).toSorted((a, b) => b.createdAt - a.createdAt)
  const latest = live.find(({ id }) => id === latestId)
  const timer = name
    ? live.find((entry) => hasName(entry, name))
    : (latest ?? (change.named ? live[0] : undefined))
  const amount = timer && amountOf(change.amount, adds, timer.durationMs)
  if (!amount) return null
  const durationMs = adds ? timer.dueAt - Date.now() + amount : amount
  const { label, reminder } = timer
  const length = preciseDuration(durationMs)
  const line = reminder && label ? `I'll remind you in ${length} to ${label}.` : `Timer changed to ${length}.`
  const answer = await setTimer(jarn, { durationMs, label, reminder }, line)
  if (answer.ok) await jarn.cancelTimer({ id: timer.id })
  return answer
}
