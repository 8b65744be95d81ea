import type { ChildProcess } from 'node:child_process'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { FocusGuardEvent, FocusGuardOrder } from '../../../shared/desktop/helper/streams.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import type { HelperChildren } from '../helper/helper-children.ts'
import { followHelper } from '../helper/lasting-helper.ts'

/** How long the helper goes on guarding after a task. */
const FOCUS_GUARD_TAIL_MS = 2000
/** How long an application that Jarn raises may take to come forward. */
const FOCUS_GUARD_ALLOW_MS = 3000
const MAX_RESPAWNS = 5
const LINE_MAX = 64 * 1024

interface SpawnHelperDeps extends Pick<HelperChildren, 'trackHelperChild' | 'helperShutdownBegun'> {
  os: Pick<OperatingSystem, 'name' | 'spawn'>
  axBinaryPath(): string | null
}

/** Starts the helper that guards the front; null where there is none. */
export function spawnHelper(deps: SpawnHelperDeps): ChildProcess | null {
  const { os, axBinaryPath, trackHelperChild, helperShutdownBegun } = deps
  const path = os.name === 'darwin' && !helperShutdownBegun() ? axBinaryPath() : null
  if (!path) return null
  try {
    const child = os.spawn(path, ['focus-guard'], { stdio: ['pipe', 'pipe', 'ignore'] })
    return trackHelperChild(child, 'focus-guard')
  } catch {
    return null
  }
}

/** Returns undefined for events that are not logged. */
function focusGuardLogLine(event: FocusGuardEvent): string | undefined {
  const line = (text: string) => `[jarn-focus-guard] ${text}`
  switch (event.event) {
    case 'refront': {
      const app = event.app || event.bundle || event.pid
      const outcome = event.restored ? 'sent it back behind' : 'could not send it back behind'
      return line(`"${app}" came forward by itself during the task; ${outcome} "${event.toApp || event.to}"`)
    }
    case 'accept':
      return line(
        `"${event.app || event.pid}" is in front now (${event.why}); it is the user's app from here`,
      )
    case 'armed':
      return line(`armed; the user's app is "${event.userApp || event.userPid || 'unknown'}"`)
    case 'ready':
      return line(`helper ready (${event.tap ? 'input tap' : 'HID clock, no input tap'})`)
    default:
      return undefined
  }
}

interface FocusGuardDeps {
  /** May throw. */
  spawn(): ChildProcess | null
  /** Jarn's own processes, which are never sent back. */
  selfPids(): number[]
}

/** During a task, moves applications that come forward by themselves back behind the user's own. */
export class FocusGuardController {
  readonly #deps: FocusGuardDeps
  readonly #holds = new Map<string, number>()
  readonly #listeners = createListeners<[event: FocusGuardEvent]>('[jarn-focus-guard] events')
  readonly #raiseListeners = createListeners<[]>('[jarn-focus-guard] raises')
  #child: ChildProcess | undefined
  #watchers = 0
  #respawns = 0

  constructor(deps: FocusGuardDeps) {
    this.#deps = deps
  }

  armed(): boolean {
    return this.#holds.size > 0
  }

  holding(key: string): boolean {
    return this.#holds.has(key)
  }

  arm(key: string): void {
    const isFirst = !this.armed()
    this.#holds.set(key, (this.#holds.get(key) ?? 0) + 1)
    if (isFirst || !this.#child) this.#sendArm()
  }

  disarm(key: string): void {
    const count = this.#holds.get(key)
    if (count === undefined) return
    if (count > 1) this.#holds.set(key, count - 1)
    else this.#holds.delete(key)
    if (this.armed()) return
    this.#respawns = 0
    this.#send({ op: 'disarm' })
  }

  /** Arms the guard for the key. Returns a release function. */
  hold(key: string): () => void {
    this.arm(key)
    let held = true
    return () => {
      if (held) this.disarm(key)
      held = false
    }
  }

  /** Jarn itself is about to bring an application (or any) forward. */
  intendedRaise(pid = 0, ms = FOCUS_GUARD_ALLOW_MS): void {
    this.#raiseListeners.emit()
    this.#send({ op: 'allow', ms, ...(pid > 0 ? { pid } : {}) })
  }

  onIntendedRaise(listener: () => void): () => void {
    return this.#raiseListeners.add(listener)
  }

  onEvent(listener: (event: FocusGuardEvent) => void): () => void {
    return this.#listeners.add(listener)
  }

  /** Counts the subscribers of the "front" and "input" events. */
  watchActivity(on: boolean): void {
    if (!on && this.#watchers === 0) return
    this.#watchers += on ? 1 : -1
    // Only the first and the last subscriber change anything. A helper that starts now gets the state at its
    // start.
    if (this.#watchers !== (on ? 1 : 0)) return
    if (!on || this.#child) this.#send({ op: 'watch', on })
    else if (this.armed()) this.#sendArm()
    else this.#ensure()
  }

  /** Call at quit. */
  stop(): void {
    const child = this.#child
    this.#watchers = 0
    this.#holds.clear()
    this.#child = undefined
    try {
      child?.kill()
    } catch {
      // A failed kill must not interrupt the quit.
    }
  }

  #spawn(): ChildProcess | null {
    try {
      return this.#deps.spawn()
    } catch {
      return null
    }
  }

  #ensure(): void {
    if (this.#child) return
    const child = this.#spawn()
    if (!child) return
    this.#child = child
    followHelper(
      child,
      (line) => this.#hear(line as unknown as FocusGuardEvent),
      () => this.#ended(child),
      { maxChars: LINE_MAX },
    )
    if (this.#watchers > 0) this.#send({ op: 'watch', on: true })
  }

  #sendArm(): void {
    this.#ensure()
    this.#send({ op: 'arm', exclude: this.#deps.selfPids(), tailMs: FOCUS_GUARD_TAIL_MS })
  }

  #send(order: FocusGuardOrder): void {
    this.#child?.stdin?.write(`${JSON.stringify(order)}\n`)
  }

  #hear(event: FocusGuardEvent): void {
    const line = focusGuardLogLine(event)
    if (line) console.log(line)
    this.#listeners.emit(event)
  }

  #ended(child: ChildProcess): void {
    if (this.#child !== child) return
    this.#child = undefined
    if (!this.armed() || this.#respawns >= MAX_RESPAWNS) return
    this.#respawns++
    this.#sendArm()
  }
}
