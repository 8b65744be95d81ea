import { stripRequestWords } from '../../../../shared/asks/lead-ins.ts'
import { preciseDuration } from '../../../../shared/daily/timers/lines.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { parseTimerAsk } from './ask.ts'
import type { TimerAnswer, TimerBridge } from './carry-out.ts'
import { parseDuration } from './duration.ts'

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS
const TIMER = phrase`(?:the|my) timer`
const CHANGE = phrase`
  ^(?:(?:no|actually|wait|sorry) ){0,2}(?:make|change|switch) (?:it|that|(?<named>${TIMER}))
  (?: to| into| for)? (?<amount>[\w. -]+?)(?: instead)?$`
const ADD = phrase`^add (?<amount>[\w. -]+?)(?: more)? to (?:it|that|(?<named>${TIMER}))$`

function readChange(ask: string) {
  const text = stripRequestWords(ask.replaceAll(',', ''))
  const change = CHANGE.exec(text)?.groups
  const groups = change ?? ADD.exec(text)?.groups
  return groups && { amount: groups.amount!, named: !!groups.named, adds: !change }
}

/** A bare number counts in the unit in which the timer was set. */
function amountOf(words: string, setMs = 10 * MINUTE_MS): number | null {
  const unit = setMs < MINUTE_MS ? 'seconds' : setMs % HOUR_MS === 0 ? 'hours' : 'minutes'
  return parseDuration(words) ?? parseDuration(`${words} ${unit}`)
}

function isAboutTimer(ask: string): boolean {
  const kind = parseTimerAsk(ask)?.kind
  return kind === 'timer-set' || kind === 'remind' || amountOf(readChange(ask)?.amount ?? '') !== null
}

/**
 * Changes the timer that was set last, as in "make that fifteen". Null when the ask is no such change: "it" and "that"
 * mean a timer only after an ask about one.
 */
export async function changeTimer(
  jarn: Pick<TimerBridge, 'setTimer' | 'cancelTimer' | 'listTimers'>,
  ask: string,
  priorAsk = '',
): Promise<TimerAnswer | null> {
  const change = readChange(ask)
  if (!change || !(change.named || isAboutTimer(priorAsk))) return null
  const [timer] = (await jarn.listTimers()).toSorted((a, b) => b.createdAt - a.createdAt)
  const amount = timer && amountOf(change.amount, timer.durationMs)
  if (!amount) return null
  const durationMs = change.adds ? timer.dueAt - Date.now() + amount : amount
  const { label, reminder } = timer
  const result = await jarn.setTimer({ durationMs, label, reminder })
  if (!result.ok) return { ok: false, line: result.error }
  await jarn.cancelTimer({ id: timer.id })
  const length = preciseDuration(durationMs)
  return {
    ok: true,
    line: reminder && label ? `I'll remind you in ${length} to ${label}.` : `Timer changed to ${length}.`,
  }
}
