import { askUserWords } from '../../../shared/asks/display-title.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { type GuideState, IDLE } from './guide-state.ts'

/** One step of a walkthrough, or a remark that the user made during it. */
export interface CoachHistoryEntry {
  say?: string
  action?: string
  result?: string
  note?: string
}

/**
 * The task that the controller works on, shared by all its parts. Asynchronous work is never cancelled: it keeps
 * the `runId` that it started under and checks `stale` after every wait.
 */
export class CurrentTask {
  /** Raised by every new ask, stop and dismissal. */
  runId = 0
  /** May be a voice envelope. */
  ask = ''
  userAsk = ''
  /** What is shown and stored in place of an ask that may be a password. `userAsk` is then the same. */
  shownAs: string | undefined
  source = ''
  /** The unfinished asks that this one has stopped. */
  replaced: readonly string[] = []
  /** The ids of the unfinished asks that this one goes on with in their place. */
  earlierAskIds: readonly string[] = []
  /** Work is under way. A question can be on show without it. */
  active = false
  /** "guide" while a walkthrough owns the interaction. */
  interactionMode = ''
  /** Set by the stop of a running task. While it is set, nothing of that task is shown or spoken. */
  stoppedReceipt: { goal: string } | null = null
  /** Empty when no task is open. */
  timelineTaskId = ''
  /** The id of the loop ask that runs now. */
  loopAskId: string | null = null
  /** The id under which diagnostics, the trace and the loop know the task. */
  taskAskId = ''
  history: CoachHistoryEntry[] = []
  /** Set once the loop has the ask. `continues` is the id of the earlier ask that it goes on with. */
  sentToLoop: { continues?: string } | null = null

  #finishesAnyway = false
  #route = { name: '', run: -1 }
  #state: GuideState = IDLE
  readonly #listeners = createListeners<[]>('guide state')
  readonly #beginListeners = createListeners<[ask: string]>('task begin')

  /** Calls back with every ask that begins a run. Returns an unsubscribe function. */
  readonly onBegin = this.#beginListeners.add

  get shownAsk(): string {
    return this.shownAs ?? this.ask
  }

  stale(run: number): boolean {
    return run !== this.runId
  }

  /** Notes that the run's work goes on when another ask replaces it, as the setting of a timer does. */
  noteFinishesAnyway(run: number, ask: string): void {
    if (this.stale(run)) this.replaced = this.replaced.filter((each) => each !== ask)
    else this.#finishesAnyway = true
  }

  /** The unfinished asks that a new one would stop now. */
  unfinished(): string[] {
    return this.active ? [...this.replaced, ...(this.#finishesAnyway ? [] : [this.userAsk])] : []
  }

  /** Starts a new run for the ask and returns its id. */
  begin(ask: string, source: string, shownAs?: string): number {
    this.ask = ask
    this.shownAs = shownAs
    this.replaced = []
    this.earlierAskIds = []
    this.#finishesAnyway = false
    this.userAsk = shownAs ?? (askUserWords(ask) || ask)
    this.source = source
    this.active = true
    this.stoppedReceipt = null
    this.history = []
    this.sentToLoop = null
    this.runId += 1
    this.#beginListeners.emit(ask)
    return this.runId
  }

  setRoute(name: string): void {
    this.#route = { name, run: this.runId }
  }

  /** Empty when the run has no route. */
  routeOf(run = this.runId): string {
    return this.#route.run === run ? this.#route.name : ''
  }

  readonly getState = (): GuideState => this.#state

  setState(patch: Partial<GuideState>): void {
    this.#state = { ...this.#state, ...patch }
    this.#listeners.emit()
  }

  /** Returns an unsubscribe function. */
  readonly onStateChange = (listener: () => void): (() => void) => this.#listeners.add(listener)
}
