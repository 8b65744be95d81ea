import { PAGE_KEYS } from '../../../../shared/kept/page-keys.ts'
import { asObject, numberOr, parseJson, textOr } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import type { PageStorage } from '../../memory/store/backing.ts'

const OUTCOMES_KEY = PAGE_KEYS.outcomes.at
const MAX_OUTCOMES = 40

export interface UserModelOutcome {
  ask: string
  status: string
  route?: string
  app?: string
  at: number
}

/** An ask that the user stopped or replaced says nothing about where they need help. */
export function outcomeStatus(ok: boolean, outcome: string): 'done' | 'stopped' | 'gave_up' | 'failed' {
  if (ok) return 'done'
  if (/^(?:stopped|paused)\b/i.test(outcome)) return 'stopped'
  return /\b(?:gave up|could(?: not|n['’]t) finish)\b/i.test(outcome) ? 'gave_up' : 'failed'
}

export function helpAreaText(app: string, rawRoute: string): string {
  const route = rawRoute.toLowerCase()
  if (app.trim()) return `${app.trim().slice(0, 48)} tasks`
  if (route === 'teach' || route === 'coach') return 'explanations'
  if (route.startsWith('recipe:terminal')) return 'terminal tasks'
  return /^(?:engine2$|local-open$|loop:do$|recipe)/.test(route) ? 'computer tasks' : 'asks'
}

/** How the latest asks ended. They are stored only once it is known whose they are. */
export class OutcomeLog {
  readonly #storage: PageStorage
  #owner: string
  #outcomes: UserModelOutcome[]

  constructor(storage: PageStorage) {
    const { owner, outcomes } = asObject(parseJson(storage.getItem(OUTCOMES_KEY) ?? '')) ?? {}
    this.#storage = storage
    this.#owner = textOr(owner, '')
    this.#outcomes = objectsOf(this.#owner && outcomes)
      .filter(({ ask }) => typeof ask === 'string')
      .map((stored) => ({ ...(stored as unknown as UserModelOutcome), at: numberOr(stored.at, 0) }))
  }

  get size(): number {
    return this.#outcomes.length
  }

  of(account: string): readonly UserModelOutcome[] {
    return account === this.#owner ? this.#outcomes : []
  }

  add(outcome: UserModelOutcome): void {
    this.#keep([...this.#outcomes, outcome].slice(-MAX_OUTCOMES))
  }

  /** Another account's outcomes are dropped, except those from `since` on, which were noted for this one. */
  claim(account: string, since: number): void {
    const isOwn = account === this.#owner
    this.#owner = account
    this.#keep(this.#outcomes.filter(({ at }) => isOwn || at >= since))
  }

  forgetBefore(time: number): void {
    this.#keep(this.#outcomes.filter(({ at }) => at > time))
  }

  /** Drops all outcomes and keeps their owner, whose next ones follow. */
  empty(): void {
    this.#keep([])
  }

  clear(): void {
    this.#owner = ''
    this.#keep([])
  }

  #keep(outcomes: UserModelOutcome[]): void {
    this.#outcomes = outcomes
    try {
      if (this.#owner) this.#storage.setItem(OUTCOMES_KEY, JSON.stringify({ owner: this.#owner, outcomes }))
      else this.#storage.removeItem(OUTCOMES_KEY)
    } catch {
      // The storage is full. The outcomes still last until the page ends.
    }
  }
}
