import { parseDuration } from '../../../../shared/asks/times/duration.ts'
import type { TimerEntry, TimerRequest } from '../../../../shared/daily/timers/entry.ts'
import {
  preciseDuration,
  spokenWhen,
  timerCancelLine,
  timersLeftLine,
} from '../../../../shared/daily/timers/lines.ts'
import { UNSAVED_LINE } from '../../../../shared/daily/unsaved.ts'
import { wordsOf } from '../../../../shared/ranking/words.ts'
import type { TimerAsk } from './ask.ts'

export type TimerBridge = Pick<Window['jarn'], 'setTimer' | 'cancelTimer' | 'listTimers' | 'createReminder'>

export interface TimerAnswer {
  ok: boolean
  line: string
  /** The timer that the line is about, if it is only one. The next ask may change it. */
  timerId?: string
}

type Ask<Kind> = Extract<TimerAsk, { kind: Kind }>

export async function setTimer(
  jarn: Pick<TimerBridge, 'setTimer'>,
  request: TimerRequest,
  line: string,
): Promise<TimerAnswer> {
  const result = await jarn.setTimer(request)
  if (!result.ok) return { ok: false, line: result.error }
  return { ok: true, line: result.isUnsaved ? `${line} ${UNSAVED_LINE}` : line, timerId: result.timer.id }
}

async function remind(jarn: TimerBridge, ask: Ask<'remind'>): Promise<TimerAnswer | null> {
  const { title, dueAt, durationMs } = ask
  // The lines of a reminder all continue "to" with its label.
  const label = ask.topic ? `remember ${title}` : title
  const when = ask.local && durationMs ? `in ${preciseDuration(durationMs)}` : spokenWhen(dueAt, Date.now())
  const remindByTimer = (afterMs: number) =>
    setTimer(jarn, { durationMs: afterMs, label, reminder: true }, `I'll remind you ${when} to ${label}.`)
  if (ask.local && durationMs) return remindByTimer(durationMs)

  const result = await jarn.createReminder({ title, dueAt })
  if (result.ok) return { ok: true, line: `I added “${result.title}” to Reminders, due ${when}.` }
  if (result.error !== 'no_helper') return { ok: false, line: result.spoken }
  // Windows has no Reminders. A timer does for up to a day, and the agent loop may find another way beyond that.
  const { ok, line } = await remindByTimer(dueAt - Date.now())
  return ok ? { ok, line } : null
}

/** The "egg timer" may be the one for "the eggs". */
const singulars = (text = '') => wordsOf(text).map((word) => word.replace(/s$/, ''))

export function hasName(timer: TimerEntry, name: string): boolean {
  const labelWords = singulars(timer.label)
  const words = singulars(name)
  return words.every((word) => labelWords.includes(word)) || parseDuration(name) === timer.durationMs
}

/** The places of timers in the order in which they were set. */
const PLACES = new Map([
  ['first', 0],
  ['second', 1],
  ['third', 2],
  ['last', -1],
  ['latest', -1],
  ['newest', -1],
])

function timersNamed(timers: TimerEntry[], name: string): TimerEntry[] {
  const place = PLACES.get(name.toLowerCase())
  if (place === undefined) return timers.filter((timer) => hasName(timer, name))
  const timer = timers.toSorted((a, b) => a.createdAt - b.createdAt).at(place)
  return timer ? [timer] : []
}

async function cancel(
  jarn: TimerBridge,
  { all, name, reminder }: Ask<'timer-cancel'>,
): Promise<TimerAnswer | null> {
  if (!name && !reminder) return { ok: true, line: timerCancelLine(await jarn.cancelTimer({ all })) }
  const live = await jarn.listTimers()
  const ofKind = reminder ? live.filter((timer) => timer.reminder) : live
  const named = (name ? timersNamed(ofKind, name) : ofKind).slice(0, all ? live.length : 1)
  // The reminder may be one of the system's Reminders.
  if (reminder && named.length === 0) return null
  if (named.length === 0) {
    const others = live.length > 0 ? ` ${timersLeftLine(live, Date.now())}` : ''
    return { ok: true, line: `You have no ${name} timer running.${others}` }
  }
  const results = await Promise.all(named.map(({ id }) => jarn.cancelTimer({ id })))
  const canceled = results.flatMap((result) => result.canceled)
  return { ok: true, line: timerCancelLine({ canceled, remaining: results.at(-1)!.remaining }) }
}

/** Does what a timer ask says and returns the answer. Null leaves the ask to the agent loop, with nothing done. */
export async function carryOutTimerAsk(
  jarn: TimerBridge,
  ask: TimerAsk,
  said: string,
): Promise<TimerAnswer | null> {
  switch (ask.kind) {
    case 'timer-set': {
      const { kind: _, ...request } = ask
      const length = preciseDuration(ask.durationMs)
      const label = ask.label && (ask.label.startsWith('to ') ? ` ${ask.label}` : `: ${ask.label}`)
      const line = ask.reminder
        ? `I'll remind you in ${length} to ${ask.label}.`
        : `Timer set for ${length}${label ?? ''}.`
      return setTimer(jarn, request, line)
    }
    case 'timers-set': {
      const answers: TimerAnswer[] = []
      for (const timer of ask.timers) answers.push((await carryOutTimerAsk(jarn, timer, said))!)
      return {
        ok: answers.every(({ ok }) => ok),
        line: answers.map(({ line }) => line).join(' '),
        timerId: answers.at(-1)?.timerId,
      }
    }
    case 'remind':
      return remind(jarn, ask)
    case 'timer-cancel':
      return cancel(jarn, ask)
    case 'timer-status': {
      const { name, id } = ask
      const running = await jarn.listTimers()
      const it = running.filter((timer) => timer.id === id)
      const live = it.length > 0 ? it : running.filter((timer) => !name || hasName(timer, name))
      // With no timer running, "how much time is left" is about something else.
      if (live.length === 0 && !/\btimers?\b/i.test(said)) return null
      const [only, ...others] = live
      return {
        ok: true,
        line: timersLeftLine(live, Date.now()),
        timerId: others.length === 0 ? only?.id : undefined,
      }
    }
  }
}
