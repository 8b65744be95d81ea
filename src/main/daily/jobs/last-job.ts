import type { ScheduledJob } from '../../../shared/daily/scheduled-job.ts'

/** How long "keep it" and "pause it" can follow what was said or shown of a job. */
const TOUCH_MS = 10 * 60_000

/** Remembers which job a command without a name is about. */
export class LastJob {
  #touched: { id: string; at: number; isSaid: boolean } | undefined

  /** `isSaid` tells that the user spoke of the job, and was not only shown something of it. */
  touch({ id }: Pick<ScheduledJob, 'id'>, isSaid: boolean): void {
    // A notice, such as that the trial run has ended, doesn't end the talk about its job.
    const isTalkedOf = this.#touched?.id === id && this.isTalkedOf
    this.#touched = { id, at: Date.now(), isSaid: isSaid || isTalkedOf }
  }

  /** The user was told of several jobs. "The morning one" then means one of them, and "it" none. */
  listed(): void {
    this.#touched = { id: '', at: Date.now(), isSaid: true }
  }

  /** Call for an ask that is about no job: "delete it" then no longer means one. */
  movedOn(): void {
    if (this.#touched) this.#touched.isSaid = false
  }

  get id(): string | undefined {
    const { id, at } = this.#touched ?? { at: Number.NEGATIVE_INFINITY }
    return Date.now() - at < TOUCH_MS ? id : undefined
  }

  get isTalkedOf(): boolean {
    return this.id !== undefined && this.#touched!.isSaid
  }
}
