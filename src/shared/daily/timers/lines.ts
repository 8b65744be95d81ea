import { machineNoun } from '../../island/platform-wording.ts'
import { calendarDays } from '../../util/calendar-days.ts'
import { capitalised, countOf } from '../../util/words.ts'
import { clockTime } from '../job-wording.ts'
import { type FireReason, liveTimers, type TimerCancelResult, type TimerEntry } from './entry.ts'

/** A timer that fires within this time of being due is not reported as missed. */
const LATE_FIRE_MS = 60_000
/** Below this, the time left is said to the second. */
const EXACT_REMAINDER_MS = 5 * 60_000
const NO_TIMER_LINE = "You don't have a timer running."
const COUNT_WORDS = 'zero one two three four five six seven eight nine ten'.split(' ')

const countWord = (count: number) => COUNT_WORDS[count] ?? String(count)

/** A label may be "pasta" or "to check the oven", and that of a reminder "check the oven". */
function forLabel({ label, reminder }: TimerEntry): string {
  if (!label) return ''
  return label.startsWith('to ') ? ` ${label}` : ` ${reminder ? 'to' : 'for'} ${label}`
}

function spokenTime(at: number): string {
  const date = new Date(at)
  return clockTime(date.getHours(), date.getMinutes()).replace(':00', '')
}

function roundedParts(ms: number): [count: number, unit: string][] {
  const seconds = Math.max(0, Math.round(ms / 1000))
  if (seconds < 60) return [[seconds, 'second']]
  const minutes = Math.round(seconds / 60)
  const parts: [number, string][] = [
    [Math.floor(minutes / 60), 'hour'],
    [minutes % 60, 'minute'],
  ]
  return parts.filter(([count]) => count > 0)
}

/** "2 hours and 5 minutes" */
export const spokenDuration = (ms: number): string =>
  roundedParts(ms)
    .map(([count, unit]) => countOf(count, unit))
    .join(' and ')

/** "1 hour 30 minute", to stand before "timer". */
export const durationAdjective = (ms: number): string => roundedParts(ms).flat().join(' ')

/** Like `spokenDuration`, but a short duration keeps its seconds: "1 minute and 30 seconds". */
export function preciseDuration(ms: number): string {
  const seconds = Math.round(ms / 1000)
  if (ms >= EXACT_REMAINDER_MS || seconds < 60 || seconds % 60 === 0) return spokenDuration(ms)
  return `${countOf(Math.floor(seconds / 60), 'minute')} and ${countOf(seconds % 60, 'second')}`
}

/** "10 minute timer for the pasta" */
export const timerName = (timer: TimerEntry): string =>
  `${durationAdjective(timer.durationMs)} timer${forLabel(timer)}`

export function timerFireLine(
  timer: TimerEntry,
  firedAt: number,
  reason: FireReason,
  platform = 'darwin',
): string {
  const task = timer.reminder && timer.label
  if (reason === 'on-time' || firedAt - timer.dueAt <= LATE_FIRE_MS)
    return task ? `This is your reminder to ${task}.` : `Your ${timerName(timer)} is done.`
  const meanwhile = {
    closed: 'I was closed',
    asleep: `your ${machineNoun(platform)} was asleep`,
    'signed-out': 'you were signed out',
  }[reason]
  const when = `${spokenWhen(timer.dueAt, firedAt)} while ${meanwhile}`
  return task
    ? `I missed your reminder ${when}. It was to ${task}.`
    : `Your ${timerName(timer)} went off ${when}.`
}

export function timersLeftLine(timers: readonly TimerEntry[], now: number): string {
  const sentences = liveTimers(timers).map(
    (timer) => `${capitalised(preciseDuration(timer.dueAt - now))} left${forLabel(timer)}.`,
  )
  if (sentences.length <= 1) return sentences[0] ?? NO_TIMER_LINE
  return `You have ${countWord(sentences.length)} timers. ${sentences.join(' ')}`
}

export function timerCancelLine({ canceled, remaining }: TimerCancelResult): string {
  if (canceled.length === 0) return NO_TIMER_LINE
  const name = (timers: TimerEntry[], article: string) =>
    timers.length === 1 ? `${article} ${timerName(timers[0]!)}` : `${countWord(timers.length)} timers`
  const rest = remaining.length > 0 ? ` You still have ${name(remaining, 'a')} running.` : ''
  return `Canceled ${name(canceled, 'your')}.${rest}`
}

/** "at 5 PM", "tomorrow at 9 AM", "on Monday at 9 AM" or "on March 5 at 9 AM" */
export function spokenWhen(at: number, now: number): string {
  const days = calendarDays(now, at)
  const time = `at ${spokenTime(at)}`
  if (days === 0) return time
  if (days === 1) return `tomorrow ${time}`
  const format: Intl.DateTimeFormatOptions =
    days > 1 && days < 7 ? { weekday: 'long' } : { month: 'long', day: 'numeric' }
  return `on ${new Date(at).toLocaleDateString('en-US', format)} ${time}`
}
