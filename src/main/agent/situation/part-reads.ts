/*
 * Reads the parts of a Situation against shared deadlines and turns a value, a missing value, an
 * error or a timeout into one kind of record. All timers start with `startPartReads`, so a read
 * that begins later has less time left, and `ms` also counts from that start.
 */
import type { ManifestEntry } from '../../../shared/loop/situation.ts'
import { BUDGETS_MS } from './limits.ts'
import type { Reading } from './readers.ts'

export type PartRead<Value> = Omit<ManifestEntry, 'part'> & { value?: Value }

type DeadlineClass = keyof typeof BUDGETS_MS

/** Starts one timer for each deadline class. Call `dispose` when all reads have settled. */
export function startPartReads(now: () => number) {
  const startedAt = now()
  const elapsed = () => Math.max(0, Math.round(now() - startedAt))
  const timers: NodeJS.Timeout[] = []
  const deadlineOf = (ms: number) =>
    new Promise<PartRead<never>>((resolve) => {
      timers.push(setTimeout(resolve, ms, { ok: false, ms, why: 'timeout' }))
    })
  const deadlines = {
    part: deadlineOf(BUDGETS_MS.part),
    sessions: deadlineOf(BUDGETS_MS.sessions),
    core: deadlineOf(BUDGETS_MS.core),
  }

  async function settle<Value>(reader: () => Reading<Value>): Promise<PartRead<Value>> {
    // The `await` inside the `try` catches a reader that throws at once as well as one that
    // rejects, so a read never rejects.
    try {
      const value = await reader()
      // Only null and undefined count as missing: `false`, 0 and an empty list are values.
      if (value === null || value === undefined) return { ok: false, ms: elapsed(), why: 'unavailable' }
      return { ok: true, ms: elapsed(), value }
    } catch {
      return { ok: false, ms: elapsed(), why: 'error' }
    }
  }

  return {
    async read<Args extends unknown[], Value>(
      deadline: DeadlineClass,
      reader: ((...args: Args) => Reading<Value>) | undefined,
      ...args: Args
    ): Promise<PartRead<Value>> {
      if (!reader) return { ok: false, ms: 0, why: 'unavailable' }
      // The race doesn't cancel a late reader. It runs on, and its result is dropped.
      return Promise.race([settle(() => reader(...args)), deadlines[deadline]])
    },
    dispose() {
      for (const timer of timers) clearTimeout(timer)
    },
  }
}

/** One result for a part with several readers: it is ok when any of them is. */
export function combinedRead(reads: readonly PartRead<unknown>[]): PartRead<never> {
  // Needs at least one read, because the maximum of none is -Infinity.
  const ms = Math.max(...reads.map((read) => read.ms))
  if (reads.some(({ ok }) => ok)) return { ok: true, ms }
  // A more telling reason wins: `unavailable` and `timeout` together give `timeout`.
  return { ok: false, ms, why: reads.find(({ why }) => why !== 'unavailable')?.why ?? 'unavailable' }
}
