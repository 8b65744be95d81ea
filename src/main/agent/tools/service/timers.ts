/*
 * Reads durations and labels from a plan's input, finds the timer that is meant and words the
 * outcome. The store is fetched through `timers()` at each use and holds all the state; nothing is
 * kept here between calls. Setting and extending share `durationOf`, while extending and
 * cancelling share `timerOf`, which throws for an unknown label but returns undefined when no
 * label is given and nothing runs.
 */
import type { TimerEntry } from '../../../../shared/daily/timers/entry.ts'
import {
  preciseDuration,
  spokenWhen,
  timerCancelLine,
  timerName,
  timersLeftLine,
} from '../../../../shared/daily/timers/lines.ts'
import { UNSAVED_LINE } from '../../../../shared/daily/unsaved.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import type { TimerStore } from '../../../daily/timers/timer-store.ts'

const UNIT_MS = { hours: 3_600_000, minutes: 60_000, seconds: 1000 }

/** Reads a duration such as {"hours": 1, "minutes": 30} in milliseconds. Returns undefined when there is none. */
export function durationOf(input: JsonObject): number | undefined {
  const given = input.duration_ms ?? input.durationMs
  // An explicit number wins over the units and skips the check for a positive total, so 0 can come
  // back. The callers treat that as a missing duration.
  if (typeof given === 'number') return Math.round(given)
  // Numeric strings count, and a missing or unreadable unit adds 0: one hour and "30" minutes give
  // 3,600,000 + 1,800,000 = 5,400,000.
  const total = Object.entries(UNIT_MS).reduce((sum, [unit, ms]) => sum + (Number(input[unit]) || 0) * ms, 0)
  return total > 0 ? Math.round(total) : undefined
}

/** The planner has to tell the user what was not saved. */
export const withUnsaved = (line: string, { isUnsaved }: { isUnsaved?: true }): string =>
  isUnsaved ? `${line} Tell the user: ${UNSAVED_LINE}` : line

/** Lets a plan set, extend, check and cancel the user's timers. Each throws with a sentence for the planner. */
export function createTimerTools(timers: () => Pick<TimerStore, 'set' | 'live' | 'cancel'>) {
  /** Without a label, the timer that ends first is meant, and a reminder only when there is nothing else. */
  function timerOf(label: unknown): TimerEntry | undefined {
    const live = timers().live()
    const wanted = normText(trimmedText(label))
    // Both picks take the first entry in the store's order, so "ends first" depends on how
    // `live()` sorts.
    if (!wanted) return live.find(({ reminder }) => !reminder) ?? live[0]
    // The spaces around both texts make whole words match: "pasta" finds "the pasta", but "past"
    // does not. If several labels match, the first one wins.
    const named = live.find((timer) => ` ${normText(timer.label ?? '')} `.includes(` ${wanted} `))
    if (!named)
      throw new Error(`No timer is called ${trimmedText(label)}. ${timersLeftLine(live, Date.now())}`)
    return named
  }

  return {
    async timer_set(input: JsonObject): Promise<string> {
      const durationMs = durationOf(input)
      if (!durationMs) throw new Error('timer_set needs {"minutes": 5}, or hours or seconds.')
      const set = timers().set({ durationMs, label: trimmedText(input.label) })
      if (!set.ok) throw new Error(set.error)
      return withUnsaved(
        `The ${timerName(set.timer)} runs, and ends ${spokenWhen(set.timer.dueAt, Date.now())}.`,
        set,
      )
    },
    async timer_extend(input: JsonObject): Promise<string> {
      const addedMs = durationOf(input)
      if (!addedMs) throw new Error('timer_extend needs {"minutes": 5}, or hours or seconds.')
      const timer = timerOf(input.label)
      if (!timer) throw new Error(timersLeftLine([], Date.now()))
      const leftMs = timer.dueAt - Date.now()
      const { label, reminder } = timer
      // Extending sets a new timer for the time left plus the added time, such as 8 + 2 = 10
      // minutes. The old one is cancelled only after that worked, so a refused duration leaves it
      // running.
      const set = timers().set({ durationMs: leftMs + addedMs, label, reminder })
      if (!set.ok) throw new Error(set.error)
      timers().cancel({ id: timer.id })
      // `timer` is still the old entry, so the sentence names it by its former length, while the
      // end time comes from the new one.
      return `The ${timerName(timer)} had ${preciseDuration(leftMs)} left. Now it has ${preciseDuration(leftMs + addedMs)} left, and ends ${spokenWhen(set.timer.dueAt, Date.now())}.`
    },
    timers_left: async (): Promise<string> => timersLeftLine(timers().live(), Date.now()),
    // A label outranks `all`: with both given, only the timer with that label is cancelled.
    // Without a label or a live timer, the id is undefined and the line is worded from the store's
    // answer.
    timer_cancel: async (input: JsonObject): Promise<string> =>
      timerCancelLine(
        timers().cancel(
          input.all === true && !trimmedText(input.label) ? { all: true } : { id: timerOf(input.label)?.id },
        ),
      ),
  }
}

export type TimerTools = ReturnType<typeof createTimerTools>
