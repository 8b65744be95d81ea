import type { OperationOutcome } from '../../../../shared/daily/operations.ts'
import type { UnsaidLine } from '../cards.ts'
import { HandledIds } from '../handled-ids.ts'
import { awayOpener } from './away-summary.ts'

/** How long an outcome or a line waits for a free moment before it becomes a card. */
export const INBOX_WAIT_MS = 45_000

export type InboxDecision =
  | { kind: 'none' }
  | { kind: 'away'; ids: string[]; lines: UnsaidLine[] }
  | { kind: 'opener'; text: string; ids: string[] }
  | { kind: 'speak'; text: string; ids: string[]; hubIds: string[] }

const idsOf = (items: readonly { id: string }[]) => items.map(({ id }) => id)

/**
 * Decides when the hub's outcomes and single lines, such as a timer's end, are said: one at a time, the oldest
 * first. What finds no free moment becomes a card, and the missed outcomes are counted aloud once.
 */
export class OutcomeInbox {
  readonly #mayCountMissed: () => boolean
  readonly #mayAsk: (outcome: OperationOutcome) => boolean
  readonly #handled = new HandledIds()
  #outcomes: readonly OperationOutcome[] = []
  #lines: (UnsaidLine & { at: number })[] = []
  /** The outcomes that this inbox filed as missed and has not counted aloud. */
  #missedIds: string[] = []
  #seq = 0

  /**
   * `mayCountMissed` is false while the count would get in the way of an answer, or nobody could hear it. A question for which
   * `mayAsk` is false waits.
   */
  constructor(mayCountMissed: () => boolean, mayAsk: (outcome: OperationOutcome) => boolean) {
    this.#mayCountMissed = mayCountMissed
    this.#mayAsk = mayAsk
  }

  sync(outcomes: readonly OperationOutcome[]): void {
    this.#outcomes = outcomes
    this.#missedIds = idsOf(this.#missed())
  }

  say(text: string, now: number): void {
    this.#seq += 1
    if (text.trim()) this.#lines.push({ id: `line:${now}:${this.#seq}`, text: text.trim(), at: now })
  }

  get hasWaiting(): boolean {
    return this.#lines.length > 0 || this.#pending().length > 0
  }

  get hasMissed(): boolean {
    return this.#missedIds.length > 0
  }

  next(now: number, lineFree: boolean): InboxDecision {
    const isOverdue = ({ at }: { at: number }) => now - at > INBOX_WAIT_MS
    const pending = this.#pending()
    const ids = idsOf(pending.filter((outcome) => outcome.voice === 'list' || isOverdue(outcome)))
    const lines = this.#lines.filter(isOverdue)
    if (ids.length > 0 || lines.length > 0) return { kind: 'away', ids, lines }
    if (!lineFree) return { kind: 'none' }

    const outcome = pending.find((each) => each.status !== 'waiting_for_input' || this.#mayAsk(each))
    const [line] = this.#lines
    if (line && !(outcome && outcome.at < line.at))
      return { kind: 'speak', text: line.text, ids: [line.id], hubIds: [] }
    if (outcome) return { kind: 'speak', text: outcome.spoken, ids: [outcome.id], hubIds: [outcome.id] }

    const text = this.#mayCountMissed() ? awayOpener(this.#missed()) : ''
    return text ? { kind: 'opener', text, ids: this.#missedIds } : { kind: 'none' }
  }

  /** What the line refused stays, and is tried again until it is overdue. */
  settled(decision: InboxDecision, ok: boolean): void {
    if (decision.kind === 'none' || !ok) return
    const ids = decision.kind === 'away' ? [...decision.ids, ...idsOf(decision.lines)] : decision.ids
    if (decision.kind === 'away')
      this.#missedIds.push(
        ...idsOf(this.#pending().filter(({ id, voice }) => voice === 'speak' && ids.includes(id))),
      )
    if (decision.kind === 'opener') this.#missedIds = []
    this.#handled.add(ids)
    this.#lines = this.#lines.filter(({ id }) => !ids.includes(id))
  }

  /** Nothing that waits now is said any more, even if the hub still lists it. */
  clear(): void {
    this.#handled.add(idsOf(this.#outcomes))
    this.#lines = []
    this.#missedIds = []
  }

  /** An "external" outcome is said and acknowledged by its own source. */
  #pending(): OperationOutcome[] {
    return this.#outcomes.filter(
      ({ id, state, voice }) => state === 'pending' && voice !== 'external' && !this.#handled.has(id),
    )
  }

  #missed(): OperationOutcome[] {
    return this.#outcomes.filter(({ id }) => this.#missedIds.includes(id))
  }
}
