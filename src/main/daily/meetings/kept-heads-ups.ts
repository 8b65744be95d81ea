import type { HeadsUp } from '../../../shared/daily/meetings.ts'

const DAILY_HEADS_UP_MAX = 6
/** People join late, so a meeting stays for a while after its start. */
const DAILY_HEADS_UP_EXPIRE_MS = 20 * 60_000

/** The meetings that the user was told of, the latest first. They are forgotten at a restart. */
export class KeptHeadsUps {
  readonly #onChange: (headsUps: HeadsUp[]) => void
  #kept: HeadsUp[] = []

  constructor(onChange: (headsUps: HeadsUp[]) => void) {
    this.#onChange = onChange
  }

  list(): HeadsUp[] {
    const now = Date.now()
    this.#kept = this.#kept.filter(({ startsAt }) => !(now - Date.parse(startsAt) > DAILY_HEADS_UP_EXPIRE_MS))
    return structuredClone(this.#kept)
  }

  record(headsUp: HeadsUp): void {
    const others = this.list().filter(({ key }) => key !== headsUp.key)
    this.#kept = [structuredClone(headsUp), ...others].slice(0, DAILY_HEADS_UP_MAX)
    this.#onChange(this.list())
  }

  /** Returns whether there was one with this key. */
  dismiss(key: string): boolean {
    return this.#keep((headsUp) => headsUp.key !== key)
  }

  /** Drops the meetings between two times that are no longer in the calendar: they were moved, cancelled or declined. */
  dropMissing(keys: ReadonlySet<string>, from: number, to: number): void {
    this.#keep(({ key, startsAt }) => {
      const start = Date.parse(startsAt)
      return keys.has(key) || !(start > from && start <= to)
    })
  }

  /** Returns whether any was dropped. */
  #keep(isKept: (headsUp: HeadsUp) => boolean): boolean {
    const left = this.#kept.filter(isKept)
    if (left.length === this.#kept.length) return false
    this.#kept = left
    this.#onChange(this.list())
    return true
  }
}
