import { createListeners } from '../../../../shared/util/listeners.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import type {
  ConnectFailure,
  RealtimeCallbacks,
  RealtimeOptions,
  RealtimeSession,
  RealtimeStatus,
} from '../session.ts'

/** How long Jarn opens no line of its own accord after a refusal, and after a connect that failed. */
const REFUSED_PAUSE_MS = 5 * 60_000
const FAILED_PAUSE_MS = 15_000

/** The slot answers the other two itself. */
export type LineEvents = Omit<RealtimeCallbacks, 'onStatus' | 'onBlocked'>

export interface OpenOptions {
  /** The stored conversation to continue. */
  sessionId?: string | null
  handsFree?: boolean
}

interface LineSlotDeps {
  start(options: RealtimeOptions, callbacks: RealtimeCallbacks): RealtimeSession
  /** Gives the main process's voice slot back. */
  realtimeEnd(): unknown
  /** Called when the voice refuses until the user changes something, with the reason in words for them. */
  onRefused(reason: string): void
}

/** What a replaced line is told, so that it neither runs a tool nor answers the turn. */
const STALE_RESULTS: Record<string, unknown> = {
  onToolCall: Promise.resolve('failed: the line has ended'),
  interceptUserAsk: Promise.resolve(true),
}

function onlyWhile(isCurrent: () => boolean, callbacks: RealtimeCallbacks): RealtimeCallbacks {
  const entries = Object.entries<(...args: unknown[]) => unknown>({ ...callbacks } as never)
  return Object.fromEntries(
    entries.map(([name, callback]) => [
      name,
      (...args: unknown[]) => (isCurrent() ? callback(...args) : STALE_RESULTS[name]),
    ]),
  )
}

/** Holds the window's one line and its status. No callback of a line that was ended or replaced has an effect. */
export class LineSlot {
  readonly #deps: LineSlotDeps
  readonly #listeners = createListeners<[status: RealtimeStatus]>('live line status')
  #generation = 0
  #session: RealtimeSession | null = null
  #draining: RealtimeSession | null = null
  #status: RealtimeStatus = 'ended'
  #error: string | null = null
  #sessionId: string | null = null
  #pausedUntil = 0

  /** Returns an unsubscribe function. */
  readonly onStatus = this.#listeners.add
  readonly liveSession = (): RealtimeSession | null => (this.#status === 'live' ? this.#session : null)

  constructor(deps: LineSlotDeps) {
    this.#deps = deps
  }

  /** Set while a line is connecting or live. */
  get session(): RealtimeSession | null {
    return this.#session
  }

  get status(): RealtimeStatus {
    return this.#status
  }

  get error(): string | null {
    return this.#error
  }

  /** The conversation of the latest line, also after that line has dropped. */
  get sessionId(): string | null {
    return this.#sessionId
  }

  get handsFree(): boolean {
    return this.#session?.pttMode === false
  }

  /** The last connect failed so recently that another would fail as well. */
  get paused(): boolean {
    return Date.now() < this.#pausedUntil
  }

  /** Resolves when the line is live or has failed. With a line already there, the options are not applied. */
  async open({ sessionId, handsFree = false }: OpenOptions, events: LineEvents): Promise<void> {
    if (!this.#session) {
      const generation = ++this.#generation
      const callbacks = onlyWhile(() => generation === this.#generation, {
        ...events,
        onStatus: (status, error, failure) => this.#follow(status, error, failure),
        onBlocked: (_message, { reason }) =>
          this.#follow('ended', undefined, { terminal: reason !== 'voice_slot_busy', retryAfterMs: 0 }),
      })
      const options = { sessionId, pttMode: !handsFree, lazyMic: !handsFree, greet: handsFree && !sessionId }
      this.#session = this.#deps.start(options, callbacks)
      this.#sessionId = this.#session.id
      this.#setStatus('connecting')
    }
    await this.#session?.opened
  }

  /** With `drainCause`, the voice first finishes what it is saying. */
  end(drainCause?: string): void {
    const session = this.#session
    this.#generation += 1
    if (this.#status !== 'ended') this.#setStatus('ended')
    if (!drainCause) session?.stop()
    else if (session) {
      this.cutDrainingVoice()
      this.#draining = session
      withoutWaiting(() => session.stopWhenQuiet(drainCause))
    }
  }

  cutDrainingVoice(): void {
    this.#draining?.stop()
    this.#draining = null
  }

  /** The next user may have the voice that this one was refused. */
  resetForAccount(): void {
    this.#sessionId = null
    this.#pausedUntil = 0
  }

  #follow(status: RealtimeStatus, error?: string, failure?: ConnectFailure): void {
    if (status === this.#status) return
    if (status === 'live') this.#pausedUntil = 0
    else if (this.#status === 'connecting') {
      const pauseMs = failure?.terminal ? REFUSED_PAUSE_MS : FAILED_PAUSE_MS
      this.#pausedUntil = Date.now() + Math.max(pauseMs, failure?.retryAfterMs ?? 0)
    }
    this.#setStatus(status, error)
    // Last, because an ask that the line was to answer has gone to the loop by now.
    if (failure?.terminal && error) this.#deps.onRefused(error)
  }

  #setStatus(status: RealtimeStatus, error?: string): void {
    this.#status = status
    this.#error = error ?? null
    if (status === 'ended' || status === 'error') {
      if (this.handsFree) withoutWaiting(this.#deps.realtimeEnd)
      this.#session = null
    }
    this.#listeners.emit(status)
  }
}
