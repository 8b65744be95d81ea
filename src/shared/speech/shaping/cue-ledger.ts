import { setNewest } from '../../util/set-newest.ts'
import type { SpeechTag } from '../speech-tag.ts'

export type BlockedReason =
  'ack-after-completion' | 'duplicate-ack' | 'duplicate-completion' | 'progress-after-completion'

/** Remembers for each task whether its acknowledgement and its completion were handed to the voice. */
export class SpeechCueLedger {
  readonly #cap: number
  readonly #acked = new Map<string, number>()
  readonly #completed = new Map<string, number>()

  constructor(cap = 64) {
    this.#cap = cap
  }

  /** Returns why the cue must not be spoken, if it must not. */
  blocked({ taskId, kind }: SpeechTag): BlockedReason | undefined {
    if (!taskId) return undefined
    if (!this.#completed.has(taskId))
      return kind === 'ack' && this.#acked.has(taskId) ? 'duplicate-ack' : undefined
    if (kind === 'completion') return 'duplicate-completion'
    return kind === 'ack' || kind === 'progress' ? `${kind}-after-completion` : undefined
  }

  commit({ taskId, kind, taskState }: SpeechTag, now = Date.now()): void {
    if (!taskId) return
    if (kind === 'ack') setNewest(this.#acked, taskId, now, this.#cap)
    // A task that needs help is not over, and its real completion must still be spoken.
    if (kind === 'completion' && taskState !== 'needs-help')
      setNewest(this.#completed, taskId, now, this.#cap)
  }

  reset(): void {
    this.#acked.clear()
    this.#completed.clear()
  }
}
