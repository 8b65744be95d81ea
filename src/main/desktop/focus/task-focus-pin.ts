import { oneLine } from '../../../shared/util/one-line.ts'
import { APP_ID_MAX, APP_NAME_MAX } from '../apps/app-identity.ts'
import { type AppRef, sameApp } from './same-app.ts'

/**
 * An idle pin expires and then allows all input, so this must outlast every question that a run may wait on.
 * It covers a run whose end was never reported.
 */
export const TASK_FOCUS_IDLE_MS = 60 * 60_000

/** Matches an ask about a terminal, but not an airport or payment terminal. */
export const TERMINAL_ASK_RE =
  /(?<!\b(?:airport|bus|card|ferry|payment|train) )\bterminal\b(?! (?:\d|velocity))|\b(?:iterm2?|command line|command prompt|powershell|zsh|tmux)\b|\b(?:bash|shell) (?:command|prompt|script|session|window)s?\b/i

/** Who chose the app: a page named it, the run opened it, or the run activated it. */
type PinSource = 'renderer' | 'open' | 'activate'

export interface TaskPinState {
  /** A run is in progress. */
  armed: boolean
  /** The run may type into terminals. */
  askNamesTerminal: boolean
  askApp: AppRef | null
  /** The ask's app has been in front during the run. */
  askArrived: boolean
  /** The app that the task last chose. */
  pinned: (AppRef & { source: PinSource }) | null
  /** Text may go to these. */
  chosen: AppRef[]
  /** In front at the last look at the screen, and at the first one. */
  observed: AppRef | null
  seed: AppRef | null
  /** Consecutive refusals of text in one app. */
  refusalStreak: { app: AppRef; count: number } | null
  actedSinceCapture: boolean
  releasedSinceCapture: boolean
}

const blank = (): TaskPinState => ({
  armed: false,
  askNamesTerminal: false,
  askApp: null,
  askArrived: false,
  pinned: null,
  chosen: [],
  observed: null,
  seed: null,
  refusalStreak: null,
  actedSinceCapture: false,
  releasedSinceCapture: false,
})

/** Returns null for an empty identity. */
function clean({ name, bundle = '' }: { name: string; bundle?: string }): AppRef | null {
  const app = { name: oneLine(name, APP_NAME_MAX), bundle: oneLine(bundle, APP_ID_MAX) }
  return app.name || app.bundle ? app : null
}

type Identity = Parameters<typeof clean>[0]

/** The app that the run works in. */
export const targetOf = ({ pinned, askArrived, askApp, observed }: TaskPinState): AppRef | null =>
  pinned ?? (askArrived ? askApp : null) ?? observed

/** Remembers which app a run works in, and to which ones it may send text. */
export class TaskFocusPin {
  readonly #now: () => number
  #state = blank()
  /** When something last happened in the run. */
  #touched = 0
  /** Incremented on every change of what is pinned or chosen. */
  #generation = 0
  /** Incremented on every run's start and end. */
  #epoch = 0
  /** What the last pin replaced. */
  #lastPin:
    | ({ generation: number; identity: AppRef } & Pick<TaskPinState, 'pinned' | 'chosen' | 'refusalStreak'>)
    | undefined

  /** The clock is monotonic: changing the computer's time must not end a run that waits for an answer. */
  constructor(now: () => number = () => performance.now()) {
    this.#now = now
  }

  arm(ask: string): void {
    this.#restart({ armed: true, askNamesTerminal: TERMINAL_ASK_RE.test(ask) })
    this.touch()
  }

  disarm(): void {
    this.#restart({})
  }

  /** Also ends a run that has been idle for too long. */
  armed(): boolean {
    if (this.#state.armed && this.#now() - this.#touched > TASK_FOCUS_IDLE_MS) this.disarm()
    return this.#state.armed
  }

  armEpoch(): number {
    return this.#epoch
  }

  touch(): void {
    if (this.#state.armed) this.#touched = this.#now()
  }

  snapshot(): TaskPinState {
    return structuredClone(this.#state)
  }

  target(): AppRef | null {
    return targetOf(this.#state)
  }

  askTargetsTerminal(): void {
    if (this.#state.armed) this.#state.askNamesTerminal = true
  }

  nameAskApp(identity: Identity): void {
    const app = clean(identity)
    if (!app) return
    const state = this.#state
    state.askApp = app
    state.askArrived = sameApp(state.observed, app)
    if (state.pinned?.source === 'renderer' && !sameApp(state.pinned, app)) this.#dropPin()
    this.touch()
  }

  /** Returns false when the pin is refused: a page can't lead the run away from the app that the ask names. */
  pin(identity: Identity, source: PinSource): boolean {
    const app = clean(identity)
    const state = this.#state
    if (!app || (source === 'renderer' && state.askApp && !sameApp(app, state.askApp))) return false
    const { pinned, chosen, refusalStreak } = state
    state.pinned = { ...app, source }
    this.#choose(app)
    state.refusalStreak = null
    this.touch()
    this.#lastPin = { generation: ++this.#generation, identity: app, pinned, chosen, refusalStreak }
    return true
  }

  /** Returns a token for the pin that was just made. */
  pinToken(): number {
    return this.#generation
  }

  /** Undoes the token's pin, unless anything has changed since. */
  undoPin(token: number, identity: Identity): boolean {
    const last = this.#lastPin
    const app = clean(identity)
    if (!last || last.generation !== token || this.#generation !== token) return false
    if (!sameApp(this.#state.pinned, app) || !sameApp(last.identity, app)) return false
    const { pinned, chosen, refusalStreak } = last
    Object.assign(this.#state, { pinned, chosen, refusalStreak })
    this.#lastPin = undefined
    this.#generation++
    return true
  }

  /** Call when the run has moved to an unidentified app. The next observation identifies it. */
  release(): void {
    this.#dropPin()
    this.#state.releasedSinceCapture = true
    this.touch()
  }

  noteAction(): void {
    if (this.#state.armed) this.#state.actedSinceCapture = true
    this.touch()
  }

  /** Records the front app of a full observation. */
  observe(identity: Identity): void {
    const app = clean(identity)
    if (!app) return
    const state = this.#state
    if (sameApp(app, state.askApp)) state.askArrived = true
    // Another app came forward after an action: the pin is dropped, but that app is not chosen.
    if (state.pinned && state.actedSinceCapture && !sameApp(app, state.pinned)) this.#dropPin()
    const changed = !sameApp(app, state.observed)
    if (state.observed && changed && state.releasedSinceCapture) {
      this.#choose(app)
      this.#generation++
    }
    state.actedSinceCapture = false
    if (state.armed) state.seed ??= app
    if (changed) {
      state.releasedSinceCapture = false
      state.refusalStreak = null
    }
    state.observed = app
    this.touch()
  }

  /** Returns the number of consecutive refusals of text in this app. */
  noteUnchosenRefusal(front: AppRef): number {
    const streak = this.#state.refusalStreak
    const count = streak && sameApp(streak.app, front) ? streak.count + 1 : 1
    this.#state.refusalStreak = { app: front, count }
    this.touch()
    return count
  }

  #restart(state: Partial<TaskPinState>): void {
    this.#state = { ...blank(), ...state }
    this.#touched = 0
    this.#generation++
    this.#epoch++
  }

  #dropPin(): void {
    this.#state.pinned = null
    this.#generation++
  }

  #choose(app: AppRef): void {
    const { chosen } = this.#state
    if (!chosen.some((each) => sameApp(each, app))) this.#state.chosen = [...chosen, app]
  }
}
