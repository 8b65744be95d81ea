import type { TimerSelector } from '../../../../shared/daily/timers/entry.ts'
import {
  spokenWhen,
  timerCancelLine,
  timerName,
  timersLeftLine,
} from '../../../../shared/daily/timers/lines.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import type { TimerStore } from '../../../daily/timers/timer-store.ts'

const UNIT_MS = { hours: 3_600_000, minutes: 60_000, seconds: 1000 }

/** Reads a duration such as {"hours": 1, "minutes": 30} in milliseconds. Returns undefined when there is none. */
export function durationOf(input: JsonObject): number | undefined {
  const given = input.duration_ms ?? input.durationMs
  if (typeof given === 'number') return Math.round(given)
  const total = Object.entries(UNIT_MS).reduce((sum, [unit, ms]) => sum + (Number(input[unit]) || 0) * ms, 0)
  return total > 0 ? Math.round(total) : undefined
}

/** Lets a plan set, check and cancel the user's timers. Each throws with a sentence for the planner. */
export function createTimerTools(timers: () => Pick<TimerStore, 'set' | 'live' | 'cancel'>) {
  /** Without a label, the timer that ends first is meant. */
  function selectorOf({ label, all }: JsonObject): TimerSelector {
    const wanted = normText(trimmedText(label))
    if (!wanted) return { all: all === true }
    const named = timers()
      .live()
      .find((timer) => ` ${normText(timer.label ?? '')} `.includes(` ${wanted} `))
    if (!named)
      throw new Error(
        `No timer is called ${trimmedText(label)}. ${timersLeftLine(timers().live(), Date.now())}`,
      )
    return { id: named.id }
  }

  return {
    async timer_set(input: JsonObject): Promise<string> {
      const durationMs = durationOf(input)
      if (!durationMs) throw new Error('timer_set needs {"minutes": 5}, or hours or seconds.')
      const set = timers().set({ durationMs, label: trimmedText(input.label) })
      if (!set.ok) throw new Error(set.error)
      return `The ${timerName(set.timer)} runs, and ends ${spokenWhen(set.timer.dueAt, Date.now())}.`
    },
    timers_left: async (): Promise<string> => timersLeftLine(timers().live(), Date.now()),
    timer_cancel: async (input: JsonObject): Promise<string> =>
      timerCancelLine(timers().cancel(selectorOf(input))),
  }
}

export type TimerTools = ReturnType<typeof createTimerTools>
