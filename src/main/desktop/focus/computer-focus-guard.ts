import type { UserIdleReading } from '../../../shared/ipc/registry.ts'
import { endsWithWord } from '../apps/app-names.ts'
import { isUsableOwner, sameOwner, type WindowOwner } from './focus-owner.ts'
import { type AppRef, sameApp } from './same-app.ts'
import { isUntouchedFor } from './user-idle.ts'

/** An application that starts may take this long to come forward. */
const EXPECTED_FRONT_TTL_MS = 20_000

/** Expects whatever application comes to the front next. */
export const ANY_FRONT = Symbol('any front')

export type ExpectedFront = string | typeof ANY_FRONT

/** A run's last observation, and the window that had the focus then. */
interface FocusObservation {
  id: string
  owner: WindowOwner
  /** A new observation is required before any input. */
  captureOnly: boolean
  /** The run's input may yet open another window of the same process. */
  pendingWindowChange: boolean
  /** When input was last let through. */
  inputAt?: number
}

/** An observation made while no window could be bound. */
interface BootstrapFrame {
  id: string
  identity: AppRef
}

interface FocusRefusal {
  ok: false
  focusChanged: true
  refusal: 'stale' | 'wrong-window'
  error: string
}

interface CaptureRequired {
  ok: false
  captureRequired: true
  error: string
}

interface FrontVerdict {
  /** The front belongs to the process that was observed. */
  ownerFront: boolean
  /** The application that is still awaited, or that has just arrived. */
  expectedFront?: string
  arrived: boolean
}

const FOCUS_CHANGED =
  'focus-changed: The observed target is no longer current. No further input is authorized. Pause this task and wait for the user; do not switch applications or retry automatically.'
const CAPTURE_REQUIRED =
  'The previous action opened a new window. This input was not executed; observe the new window before replanning.'

/** Names may differ by the vendor's prefix: "Word" and "Microsoft Word". */
const matchesExpectedFront = (expected: string, front: AppRef) =>
  sameApp({ name: expected, bundle: '' }, front) ||
  endsWithWord(front.name, expected) ||
  endsWithWord(expected, front.name)

/** Lets a run's input pass only into the window that the run has observed. */
export class ComputerFocusGuard {
  readonly #clock: { idle(): UserIdleReading; now(): number }
  #observation: FocusObservation | undefined
  #bootstrap: BootstrapFrame | undefined
  #expected: { front: ExpectedFront; at: number } | undefined

  constructor(clock: { idle(): UserIdleReading; now(): number }) {
    this.#clock = clock
  }

  /** Records an observation sent to the model. Input is bound to this window from now on. */
  recordObservation(id: string, owner: WindowOwner): void {
    this.#observation = { id, owner, captureOnly: false, pendingWindowChange: false }
    this.#bootstrap = undefined
  }

  /** Records an observation without a window, which allows no input. */
  recordBootstrap(id: string, identity: AppRef): void {
    this.#bootstrap = { id, identity }
    this.#observation = undefined
  }

  invalidate(): void {
    this.#observation = undefined
    this.#bootstrap = undefined
  }

  /** The latest observation of a window. */
  get latest(): Readonly<Pick<FocusObservation, 'id' | 'owner'>> | undefined {
    return this.#observation
  }

  /** What the guard holds for the id. */
  diagnostic(id: unknown): {
    token: 'missing' | 'current' | 'superseded'
    owner: WindowOwner | null
    captureOnly: boolean
  } {
    const active = this.#observation ?? this.#bootstrap
    return {
      token: active === undefined ? 'missing' : active.id === id ? 'current' : 'superseded',
      owner: this.#observation ? { ...this.#observation.owner } : null,
      captureOnly: this.#observation?.captureOnly ?? this.#bootstrap !== undefined,
    }
  }

  setExpectedFront(front: ExpectedFront | null): void {
    this.#expected = front ? { front, at: this.#clock.now() } : undefined
  }

  expectedFront(now = this.#clock.now()): ExpectedFront | null {
    const expected = this.#expected
    return expected && now - expected.at < EXPECTED_FRONT_TTL_MS ? expected.front : null
  }

  /** Classifies the front application. An expected application that has arrived is no longer expected. */
  classifyFront(front: AppRef, owner: WindowOwner | null, now: number): FrontVerdict {
    const [observation, frame] = [this.#observation, this.#bootstrap]
    const ownerFront = observation
      ? owner !== null && owner.pid > 0 && owner.pid === observation.owner.pid
      : front.name !== '' && this.isBootstrapFront(front)
    const expected = this.expectedFront(now)
    if (expected === null) return { ownerFront, arrived: false }

    if (expected === ANY_FRONT) {
      const differs = observation
        ? owner !== null && owner.pid > 0 && !ownerFront
        : frame !== undefined && !ownerFront
      if (!differs || !front.name) return { ownerFront, arrived: false }
    } else if (!matchesExpectedFront(expected, front)) {
      return { ownerFront, expectedFront: expected, arrived: false }
    }
    this.#expected = undefined
    return { ownerFront, expectedFront: front.name || String(expected), arrived: true }
  }

  /**
   * Checks right before an input, or (`captureOnly`) around a wait without input. `read` returns the focused
   * window. A refusal ends the observation, so that nothing is retried without the user's knowledge.
   */
  async check(
    id: unknown,
    read: () => Promise<WindowOwner | null>,
    captureOnly = false,
  ): Promise<FocusRefusal | CaptureRequired | null> {
    const observed = this.#observation
    if (!observed || observed.id !== id || (observed.captureOnly && !captureOnly))
      return this.#refuse('stale')
    let current: WindowOwner | null
    try {
      current = await read()
    } catch {
      return this.#refuse('wrong-window')
    }
    if (this.#observation !== observed) return this.#refuse('stale')

    if (!sameOwner(current, observed.owner)) {
      const isOwn = observed.pendingWindowChange || this.ownNewWindow(observed, current)
      if (!isOwn || !isUsableOwner(current) || current.pid !== observed.owner.pid)
        return this.#refuse('wrong-window')
      this.#bindForCapture(observed.id, current)
      return captureOnly ? null : { ok: false, captureRequired: true, error: CAPTURE_REQUIRED }
    }
    if (!captureOnly) observed.inputAt = this.#clock.now()
    return null
  }

  /** Whether the run's input brought another window of the process forward, with no user input since. */
  ownNewWindow(observed: FocusObservation, current: WindowOwner | null): boolean {
    if (current?.pid !== observed.owner.pid || observed.inputAt === undefined) return false
    try {
      return isUntouchedFor(this.#clock.idle(), this.#clock.now() - observed.inputAt)
    } catch {
      return false
    }
  }

  /** Records the window that has the focus after an input of the run. */
  afterAction(id: unknown, owner: WindowOwner | null): 'unchanged' | 'capture' | 'refused' {
    const observed = this.#observation
    if (observed && observed.id === id && !observed.captureOnly) {
      if (sameOwner(owner, observed.owner)) {
        observed.pendingWindowChange = true
        return 'unchanged'
      }
      if (this.expectWindowCapture(id, owner)) return 'capture'
    }
    this.invalidate()
    return 'refused'
  }

  /** Whether the front has reached the target of an activation, or is still where that began. */
  async activationPosition<State extends Partial<AppRef> & { owner: WindowOwner | null }>(
    id: unknown,
    read: () => Promise<State>,
    matchesTarget: (state: State) => boolean,
  ): Promise<'target' | 'source' | 'refused'> {
    const [observation, frame] = [this.#observation, this.#bootstrap]
    const active = observation ?? frame
    if (active && active.id === id) {
      const state = await read()
      if (this.#observation !== observation || this.#bootstrap !== frame) return 'refused'
      if (matchesTarget(state)) return 'target'
      if (observation ? sameOwner(state.owner, observation.owner) : this.isBootstrapFront(state))
        return 'source'
    }
    this.invalidate()
    return 'refused'
  }

  bootstrapCurrent(id: unknown): boolean {
    return this.#bootstrap !== undefined && this.#bootstrap.id === id
  }

  /** Whether the application of the windowless observation is still in front. */
  isBootstrapFront({ name, bundle }: Partial<AppRef>): boolean {
    const identity = this.#bootstrap?.identity
    return identity !== undefined && identity.name === name && identity.bundle === bundle
  }

  /** Binds a windowless observation to the window that has appeared. A new observation is required. */
  adoptBootstrap(id: unknown, owner: WindowOwner | null): boolean {
    const frame = this.#bootstrap
    if (!frame || frame.id !== id || !isUsableOwner(owner)) return false
    this.#bindForCapture(frame.id, owner)
    return true
  }

  /** The run itself has moved to another window, which it may observe but not yet act in. */
  expectCapture(id: unknown, owner: WindowOwner | null): boolean {
    const observed = this.#observation
    if (!observed || observed.id !== id || !isUsableOwner(owner)) return false
    this.#bindForCapture(observed.id, owner)
    return true
  }

  /** The same for another window of the observed process only. */
  expectWindowCapture(id: unknown, owner: WindowOwner | null): boolean {
    return owner?.pid === this.#observation?.owner.pid && this.expectCapture(id, owner)
  }

  #bindForCapture(id: string, owner: WindowOwner): void {
    this.#observation = { id, owner, captureOnly: true, pendingWindowChange: true }
    this.#bootstrap = undefined
  }

  #refuse(refusal: FocusRefusal['refusal']): FocusRefusal {
    this.invalidate()
    return { ok: false, focusChanged: true, refusal, error: FOCUS_CHANGED }
  }
}
