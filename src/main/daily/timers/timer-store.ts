import { randomUUID } from 'node:crypto'
import {
  type FireReason,
  isLive,
  liveTimers,
  type TimerCancelResult,
  type TimerEntry,
  type TimerRequest,
  type TimerSelector,
  type TimerSetResult,
} from '../../../shared/daily/timers/entry.ts'
import { QUICK_TIMER_PRESETS } from '../../../shared/daily/timers/quick.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { objectsOf, presentFields } from '../../../shared/util/present.ts'
import { isOfOtherAccount } from '../of-other-account.ts'
import { StoredFile } from '../stored-file.ts'
import { Pomodoro } from './pomodoro.ts'

const MIN_DURATION_MS = 1000
const MAX_DURATION_MS = 86_400_000
const MAX_LIVE = 20
const MAX_LABEL_CHARS = 120
const HISTORY_LIMIT = 30
/** A notice needs this long to be on the screen. A Jarn that ends before then tells the user again at its next start. */
const SHOWN_AFTER_MS = 1000
/** A timeout that runs later than this was held up by sleep. */
const ON_TIME_MS = 5000
const FILE_FORMAT = { store: 'timers', version: 1, maxBytes: 256 * 1024 }

export type TimerChange = 'set' | 'restored' | 'canceled' | 'fired'

interface TimerStoreOptions {
  storagePath: string
  onFire(timer: TimerEntry, reason: FireReason): unknown
  onChange?(timer: TimerEntry, change: TimerChange): void
}

const endedAt = (timer: TimerEntry) => timer.firedAt ?? timer.tellingAt ?? timer.canceledAt ?? 0

const isTimerEntry = (row: Partial<TimerEntry>): row is TimerEntry =>
  typeof row.id === 'string' && [row.dueAt, row.durationMs, row.createdAt].every(Number.isFinite)

/**
 * The countdown timers and short reminders of all accounts. Each fires once, also across sleep and restarts, and never
 * while another account is signed in. While nobody is, it doesn't say what it is for.
 */
export class TimerStore {
  readonly pomodoro = new Pomodoro(this)
  readonly #options: TimerStoreOptions
  readonly #file: StoredFile
  readonly #timeouts = new Map<string, NodeJS.Timeout>()
  #timers: TimerEntry[] = []
  #account: string | undefined

  constructor(options: TimerStoreOptions) {
    this.#options = options
    this.#file = new StoredFile(options.storagePath, FILE_FORMAT)
  }

  /** Sets the id of the account that is signed in. Call it before `start` and at every change. */
  setAccount(account: string | undefined): void {
    if (account === this.#account) return
    this.#account = account
    if (account) this.sweep('signed-out')
  }

  /** Reads the file, fires the timers that came due while Jarn was closed, and arms the others. */
  start(): void {
    this.#timers = objectsOf(this.#file.read('timers')?.timers).flatMap((row) =>
      isTimerEntry(row) ? [row] : [],
    )
    for (const timer of this.#timers) if (timer.firedAt === undefined) delete timer.tellingAt
    for (const timer of this.live()) this.#options.onChange?.(timer, 'restored')
    this.sweep('closed')
    for (const timer of liveTimers(this.#timers)) this.#arm(timer)
  }

  set(request: TimerRequest): TimerSetResult {
    const durationMs = Math.round(request.durationMs)
    if (!Number.isFinite(durationMs) || durationMs < MIN_DURATION_MS)
      return { ok: false, error: 'That timer is too short.' }
    if (durationMs > MAX_DURATION_MS) return { ok: false, error: 'I can keep a timer for up to 24 hours.' }
    if (this.live().length >= MAX_LIVE)
      return { ok: false, error: `You already have ${MAX_LIVE} timers running.` }

    const label = cutCharsSafe(oneLine(request.label ?? ''), MAX_LABEL_CHARS)
    const createdAt = Date.now()
    const timer: TimerEntry = {
      id: randomUUID().slice(0, 12),
      ...presentFields({ label, reminder: label !== '' && request.reminder, account: this.#account }),
      durationMs,
      createdAt,
      dueAt: createdAt + durationMs,
    }
    this.#timers.push(timer)
    const failure = this.#save()
    this.#arm(timer)
    this.#options.onChange?.({ ...timer }, 'set')
    return { ok: true, timer: { ...timer }, ...(failure && { isUnsaved: true }) }
  }

  setQuick(presetId: string, label = ''): TimerSetResult {
    const preset = QUICK_TIMER_PRESETS.find(({ id }) => id === presetId)
    if (!preset) return { ok: false, error: 'Unknown timer preset.' }
    return this.set({ durationMs: preset.durationMs, label })
  }

  /** Soonest first. */
  live(): TimerEntry[] {
    return this.#ownLive().map((timer) => ({ ...timer }))
  }

  /** The latest first. */
  ended(): TimerEntry[] {
    const isShown = (timer: TimerEntry) => timer.tellingAt && !timer.closedAt && this.#isOwn(timer)
    return this.#timers.filter(isShown).sort((a, b) => endedAt(b) - endedAt(a))
  }

  /** A timer that has ended is only taken off the list of those. */
  cancel({ id, all }: TimerSelector = {}): TimerCancelResult {
    const live = this.#ownLive()
    const ended = this.ended().find((timer) => timer.id === id)
    if (ended) {
      ended.closedAt = Date.now()
      this.#save()
    }
    const targets = id ? live.filter((timer) => timer.id === id) : live.slice(0, all ? live.length : 1)
    for (const timer of targets) {
      timer.canceledAt = Date.now()
      this.#disarm(timer.id)
    }
    if (targets.length > 0) this.#save()
    for (const timer of targets) this.#options.onChange?.({ ...timer }, 'canceled')
    return { canceled: targets.map((timer) => ({ ...timer })), remaining: this.live() }
  }

  /** Fires every live timer that is due. */
  sweep(reason: FireReason): void {
    const now = Date.now()
    for (const timer of this.#ownLive()) if (timer.dueAt <= now) this.#fire(timer, reason)
  }

  /** Call after sleep. Timeouts don't advance while the machine sleeps, so the remaining timers are armed again. */
  wake(): void {
    this.sweep('asleep')
    for (const timer of liveTimers(this.#timers)) this.#arm(timer)
  }

  dispose(): void {
    const told = this.#timers.filter(({ tellingAt, firedAt }) => tellingAt && !firedAt)
    for (const timer of told) timer.firedAt = timer.tellingAt
    if (told.length > 0) this.#save()
    for (const id of [...this.#timeouts.keys()]) this.#disarm(id)
  }

  /** A timer that was set while nobody was signed in belongs to everybody. */
  #isOwn({ account }: TimerEntry): boolean {
    return account === undefined || account === this.#account
  }

  #ownLive(): TimerEntry[] {
    return liveTimers(this.#timers).filter((timer) => this.#isOwn(timer))
  }

  #arm(timer: TimerEntry): void {
    this.#disarm(timer.id)
    // After a sleep or a restart, only the clock tells how much time has passed. It may have been set back since.
    timer.dueAt = Math.min(timer.dueAt, Date.now() + timer.durationMs)
    // It may also be set back from now on. What counts then is the time that has passed.
    const onTimeout = () => this.#fire(timer, Date.now() - timer.dueAt > ON_TIME_MS ? 'asleep' : 'on-time')
    this.#timeouts.set(timer.id, setTimeout(onTimeout, clamp(timer.dueAt - Date.now(), 0, MAX_DURATION_MS)))
  }

  #disarm(id: string): void {
    clearTimeout(this.#timeouts.get(id))
    this.#timeouts.delete(id)
  }

  #fire(timer: TimerEntry, reason: FireReason): void {
    if (!isLive(timer) || isOfOtherAccount(timer, this.#account)) return
    timer.tellingAt = Date.now()
    // The next phase tells that this one has ended.
    if (this.pomodoro.isPhase(timer.id)) timer.closedAt = timer.tellingAt
    this.#disarm(timer.id)
    this.#save()
    void this.#tell(timer, reason)
    this.#options.onChange?.({ ...timer }, 'fired')
    this.pomodoro.timerFired(timer.id, reason)
  }

  async #tell(timer: TimerEntry, reason: FireReason): Promise<void> {
    try {
      // A session that can't be read must not silence an alarm, but whoever signs in next may hear it.
      const { label, reminder, ...plain } = timer
      await this.#options.onFire(this.#isOwn(timer) ? { ...timer } : plain, reason)
    } catch (error) {
      console.warn('[jarn-timers] delivery failed:', messageOf(error))
    }
    this.#timeouts.set(
      timer.id,
      setTimeout(() => {
        this.#timeouts.delete(timer.id)
        timer.firedAt = timer.tellingAt
        this.#save()
      }, SHOWN_AFTER_MS),
    )
  }

  /** Returns the reason when the timers were not saved. */
  #save(): string | null {
    const finished = this.#timers.filter((timer) => !isLive(timer)).sort((a, b) => endedAt(a) - endedAt(b))
    const dropped = new Set(finished.slice(0, -HISTORY_LIMIT))
    this.#timers = this.#timers.filter((timer) => !dropped.has(timer))
    return this.#file.write({ timers: this.#timers })
  }
}
