/** The budgets for a responsive app and for one that recently hung. */
export const AX_DUMP_BUDGET_MS = 900
const AX_DUMP_TOTAL_MS = 1400
const AX_DUMP_KILL_MS = 2400
export const HUNG_APP_BUDGET_MS = 250
const HUNG_APP_TOTAL_MS = 400
const HUNG_APP_KILL_MS = 800
export const HUNG_APP_MS = 30_000
const RECENT_KILL_MS = 60_000

/** The time that one dump may take. */
export interface DumpClock {
  /** The budgets for the helper's walk and for its whole run. */
  budgetMs: number
  totalMs: number
  /** The helper is killed after this. */
  killMs: number
  short: boolean
}

const keyOf = (app: string) => app.trim().toLowerCase()

/** Remembers the apps that hung, so that not every read of them waits as long again. */
export class HungApps {
  readonly #until = new Map<string, number>()
  readonly #now: () => number
  #killedAt: number[] = []

  constructor(now: () => number = Date.now) {
    this.#now = now
  }

  noteKill(): void {
    this.#killedAt = [...this.#killedAt, this.#now()].filter((at) => this.#now() - at < RECENT_KILL_MS)
  }

  recentKills(): number {
    return this.#killedAt.filter((at) => this.#now() - at < RECENT_KILL_MS).length
  }

  mark(app: string): void {
    if (keyOf(app)) this.#until.set(keyOf(app), this.#now() + HUNG_APP_MS)
  }

  clear(app: string): void {
    this.#until.delete(keyOf(app))
  }

  hung(app: string): boolean {
    return this.#now() < (this.#until.get(keyOf(app)) ?? 0)
  }

  clockFor(app: string): DumpClock {
    return this.hung(app)
      ? {
          budgetMs: HUNG_APP_BUDGET_MS,
          totalMs: HUNG_APP_TOTAL_MS,
          killMs: HUNG_APP_KILL_MS,
          short: true,
        }
      : { budgetMs: AX_DUMP_BUDGET_MS, totalMs: AX_DUMP_TOTAL_MS, killMs: AX_DUMP_KILL_MS, short: false }
  }
}
