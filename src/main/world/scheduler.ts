import { messageOf } from '../../shared/util/message-of.ts'
import { untilAborted } from '../../shared/util/until-aborted.ts'
import { createPoll, type IdleTime, slowerWhileAway } from '../lifecycle/poll.ts'
import { stamp } from './facts/fact.ts'
import type { WorldReader } from './readers/reader.ts'
import type { FactStore } from './store/fact-store.ts'

const PASS_EVERY_MS = 15_000
/** Facts stay valid for hours, and a read may start processes and copy a browser's history. */
const AWAY_PASS_EVERY_MS = 30 * 60_000
const FIRST_RETRY_MS = 30_000
/** A source that is read this rarely uses the network, and is not read again merely because Jarn restarted. */
const COSTLY_FROM_TTL_MS = 3_600_000

interface SourceState {
  dueAt: number
  /** In a row. */
  failures: number
  reading?: Promise<void>
}

interface SchedulerDeps {
  readers: readonly WorldReader[]
  store(): FactStore | undefined
  power: IdleTime
  now(): number
}

/** Reads each source when it is due and stores its facts. */
export function createScheduler({ readers, store, power, now }: SchedulerDeps) {
  const states = new Map<string, SourceState>()
  let account = new AbortController()

  function firstDueAt({ source, ttlMs }: WorldReader, from: FactStore): number {
    const stored = ttlMs >= COSTLY_FROM_TTL_MS && from.current(now()).find((fact) => fact.source === source)
    return stored ? stored.observed_at + ttlMs : 0
  }

  /** Resolves to whether the source's facts were stored. */
  async function read(reader: WorldReader, into: FactStore, accountChanged: AbortSignal): Promise<boolean> {
    const { source, ttlMs, timeoutMs } = reader
    const signal = timeoutMs
      ? AbortSignal.any([accountChanged, AbortSignal.timeout(timeoutMs)])
      : accountChanged
    try {
      const drafts = await untilAborted(reader.read(signal), signal)
      if (!drafts || accountChanged.aborted) return false
      into.replaceSource(source, stamp(drafts, source, now(), ttlMs), now())
      return true
    } catch (error) {
      if (!accountChanged.aborted) console.warn(`[jarn-world] ${source} was not read: ${messageOf(error)}`)
      return false
    }
  }

  async function run(reader: WorldReader, force: boolean): Promise<void> {
    const [into, { signal }] = [store(), account]
    if (!into) return
    const state = states.get(reader.source) ?? { dueAt: firstDueAt(reader, into), failures: 0 }
    states.set(reader.source, state)
    // A read that is under way may have begun before the change that the caller wants to see.
    if (force) await state.reading
    if (signal.aborted || (!force && now() < state.dueAt)) return
    state.reading ??= read(reader, into, signal).then((stored) => {
      state.reading = undefined
      state.failures = stored ? 0 : state.failures + 1
      const retryMs = FIRST_RETRY_MS * 2 ** (state.failures - 1)
      state.dueAt = now() + (stored ? reader.ttlMs : Math.min(reader.ttlMs, retryMs))
    })
    if (force) await state.reading
  }

  /** Starts the reads that are due. With a source, reads that one now and resolves once its facts are stored. */
  async function tick(source?: string): Promise<void> {
    const chosen = readers.filter((reader) => !source || reader.source === source)
    await Promise.allSettled(chosen.map((reader) => run(reader, !!source)))
  }

  const passes = createPoll(slowerWhileAway(power, PASS_EVERY_MS, AWAY_PASS_EVERY_MS), () => void tick())

  return {
    tick,
    start: passes.start,
    stop: passes.stop,
    /** Aborts the reads that are under way and drops their results. */
    reset(): void {
      account.abort()
      account = new AbortController()
      states.clear()
    },
    status: () =>
      [...states].map(([source, { dueAt, failures, reading }]) => ({
        source,
        dueAt,
        failures,
        reading: !!reading,
      })),
  }
}
