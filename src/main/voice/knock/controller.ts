import type { ChildProcess } from 'node:child_process'
import type { KnockState } from '../../../shared/ipc/ptt.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'
import { readLines } from '../read-lines.ts'
import { type KnockLine, parseKnockLine, probeSensor, type SpawnHelper } from './protocol.ts'

const ENABLED_KEY = 'knockEnabled'
/** After the last of these, only a wake or the switch starts the stream again. */
const RESTART_DELAYS_MS = [1000, 5000, 30_000]
/** A stream that lives this long ends a streak of failures. */
const HEALTHY_MS = 60_000

export interface KnockControllerDeps {
  storage: Pick<KeyValueStore, 'get' | 'set'>
  spawnHelper: SpawnHelper
  /** Returns the reason while gestures must be ignored. */
  busy(): string | undefined
  talk(peakMg: number): void
  workspace(): void
}

/** Reads the motion sensor while the user has knocking switched on, and turns its patterns into gestures. */
export class KnockController {
  readonly #deps: KnockControllerDeps
  #enabled = false
  #stopped = false
  #probe: Promise<boolean> | undefined
  #child: ChildProcess | undefined
  #restartTimer: NodeJS.Timeout | undefined
  #failures = 0

  constructor(deps: KnockControllerDeps) {
    this.#deps = deps
  }

  async load(): Promise<void> {
    this.#enabled = this.#deps.storage.get(ENABLED_KEY) === true
    await this.restart()
  }

  async state(): Promise<KnockState> {
    const available = await this.#available()
    return { enabled: this.#enabled, available }
  }

  async setEnabled(on: boolean): Promise<KnockState> {
    this.#deps.storage.set(ENABLED_KEY, on)
    this.#enabled = on
    await this.restart()
    const state = await this.state()
    // The first probe may have timed out.
    if (state.available) this.#startStream()
    return state
  }

  async restart(): Promise<void> {
    this.#endStream()
    this.#failures = 0
    if (this.#enabled && (await this.#available())) this.#startStream()
  }

  stop(): void {
    this.#stopped = true
    this.#endStream()
  }

  /** Only a positive answer is kept, because a probe can time out on a busy machine. */
  async #available(): Promise<boolean> {
    this.#probe ??= probeSensor(this.#deps.spawnHelper)
    const available = await this.#probe
    if (!available) this.#probe = undefined
    return available
  }

  #endStream(): void {
    clearTimeout(this.#restartTimer)
    this.#child?.kill()
    this.#child = undefined
  }

  #startStream(): void {
    // The switch may have changed during the probe.
    if (!this.#enabled || this.#stopped || this.#child) return
    const child = this.#deps.spawnHelper(['knock'])
    if (!child) return
    this.#child = child
    const startedAt = Date.now()
    readLines(child.stdout, (line) => this.#child === child && this.#handle(parseKnockLine(line)))
    const onEnd = () => {
      if (this.#child !== child) return
      this.#child = undefined
      if (Date.now() - startedAt >= HEALTHY_MS) this.#failures = 0
      const delayMs = RESTART_DELAYS_MS[this.#failures++]
      console.warn(
        `[jarn-knock] the sensor stream ended; ${delayMs ? `restarting in ${delayMs}ms` : 'giving up'}`,
      )
      if (delayMs) this.#restartTimer = setTimeout(() => this.#startStream(), delayMs).unref()
    }
    child.on('exit', onEnd).on('error', onEnd)
  }

  #handle(line: KnockLine | null): void {
    if (line?.kind === 'ready') console.log(`[jarn-knock] listening on ${line.devices} sensor(s)`)
    if (line?.kind === 'failed') console.warn(`[jarn-knock] the sensor stream failed: ${line.error}`)
    if (line?.kind !== 'pattern' || (line.count !== 2 && line.count !== 3)) return
    const ignored = line.ignored ?? this.#deps.busy()
    if (ignored) console.log(`[jarn-knock] ${line.count === 2 ? 'double' : 'triple'} ignored, ${ignored}`)
    else if (line.count === 2) this.#deps.talk(line.peakMg)
    else this.#deps.workspace()
  }
}
