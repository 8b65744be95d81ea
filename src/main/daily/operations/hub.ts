import {
  type DeliveryState,
  type OperationOutcome,
  type OperationOwner,
  type OperationRecord,
  type OperationReport,
  type OperationsSnapshot,
  operationOwner,
  type WaitCondition,
  type WaitKind,
} from '../../../shared/daily/operations.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { runSteps } from '../../../shared/util/run-steps.ts'
import { OperationHistory } from './history.ts'
import { hasSameTexts, isFinished, isReport, isTransition, outcomeOf, recordOf } from './records.ts'

export const MAX_OPEN_OUTCOMES = 50
export const MAX_FINISHED_OPERATIONS = 100

type WakeReason = 'condition-met' | 'deadline'
type WakeHandler = (record: OperationRecord, reason: WakeReason) => void

interface OperationHubOptions {
  storagePath: string
  onChange?(snapshot: OperationsSnapshot): void
}

/**
 * The record of the work that the user is waiting on, and of what they have yet to be told about it. It neither
 * speaks nor shows anything: the pages do, and report back through `deliver`.
 */
export class OperationHub {
  readonly #history: OperationHistory
  readonly #onChange: OperationHubOptions['onChange']
  readonly #wakeHandlers = new Map<OperationOwner | null, WakeHandler>()
  #operations = new Map<string, OperationRecord>()
  /** Pending and away outcomes only, oldest first. */
  #outcomes: OperationOutcome[] = []
  #counts = { available: 0, delivered: 0 }
  #account: string | undefined

  constructor({ storagePath, onChange }: OperationHubOptions) {
    this.#history = new OperationHistory(storagePath)
    this.#onChange = onChange
  }

  /** Reads the history. Call it before the first report. */
  load(): void {
    const { operations, outcomes, ...counts } = this.#history.read()
    this.#operations = new Map(operations.map((record) => [record.id, record]))
    this.#outcomes = outcomes
    this.#counts = counts
    this.#trim()
  }

  /** Sets the id of the account that is signed in, which sees nothing of another one's. */
  setAccount(account: string | undefined): void {
    if (account === this.#account) return
    this.#account = account
    this.#push()
  }

  /** Returns the outcome that the report filed. An operation's first report is not news and files none. */
  publish(report: OperationReport): OperationOutcome | null {
    if (!isReport(report)) return null
    const previous = this.#operations.get(report.id)
    const record = recordOf(report, previous, Date.now(), this.#account)
    const transition = previous !== undefined && isTransition(previous, record)
    if (previous && !transition && hasSameTexts(previous, record)) return null

    this.#operations.set(record.id, record)
    let outcome: OperationOutcome | null = null
    if (transition) {
      record.version += 1
      // A result that the user missed stays news. A question does not once the operation has gone on.
      this.#outcomes = this.#outcomes.filter(
        ({ operationId, state, status }) =>
          operationId !== record.id || (state !== 'pending' && isFinished(status)),
      )
      if (record.status !== 'running' && report.announce !== false) {
        outcome = outcomeOf(record, report)
        this.#counts.available += 1
        if (outcome.state === 'delivered') this.#counts.delivered += 1
        else this.#outcomes.push({ ...outcome })
      }
    }
    this.#changed()
    return outcome
  }

  /** Returns how many outcomes changed. Ids that are unknown or already settled are ignored. */
  deliver(ids: readonly unknown[], state: DeliveryState): number {
    const changed = this.#outcomes.filter((outcome) => ids.includes(outcome.id) && outcome.state !== state)
    for (const outcome of changed) outcome.state = state
    if (state === 'delivered') this.#counts.delivered += changed.length
    if (changed.length > 0) this.#changed()
    return changed.length
  }

  /** Marks all open outcomes of the operation as delivered, for a caller that has told the user itself. */
  acknowledge(operationId: unknown): number {
    const ids = this.#outcomes.filter((outcome) => outcome.operationId === operationId).map(({ id }) => id)
    return this.deliver(ids, 'delivered')
  }

  /** Drops the matching operations. Their open outcomes stay. */
  forget(predicate: (record: Readonly<OperationRecord>) => boolean): void {
    const forgotten = [...this.#operations.values()].filter(predicate)
    for (const { id } of forgotten) this.#operations.delete(id)
    if (forgotten.length > 0) this.#changed()
  }

  /** Drops what has ended for the present account, and what the user has been told of. */
  eraseTold(): void {
    const untold = new Set(this.#outcomes.map(({ operationId }) => operationId))
    this.forget((record) => isFinished(record.status) && this.#isOwn(record) && !untold.has(record.id))
  }

  /** Drops what has ended for the present account, also when the user has yet to be told of it. */
  erase(): void {
    for (const record of this.#operations.values())
      if (isFinished(record.status) && this.#isOwn(record)) this.#operations.delete(record.id)
    this.#outcomes = this.#outcomes.filter(
      (outcome) => !this.#isOwn(outcome) || this.#operations.has(outcome.operationId),
    )
    this.#changed()
  }

  get(id: string): OperationRecord | null {
    return structuredClone(this.#operations.get(id)) ?? null
  }

  snapshot(): OperationsSnapshot {
    const { operations, outcomes, ...counts } = this.#whole()
    return structuredClone({
      operations: operations.filter((record) => this.#isOwn(record)),
      outcomes: outcomes.filter((outcome) => this.#isOwn(outcome)),
      ...counts,
    })
  }

  /** Sets the one handler that resumes the owner's waiting operations. Returns a function that removes it. */
  onWake(owner: OperationOwner, handler: WakeHandler): () => void {
    this.#wakeHandlers.set(owner, handler)
    return () => {
      if (this.#wakeHandlers.get(owner) === handler) this.#wakeHandlers.delete(owner)
    }
  }

  waiting(kind?: WaitKind): OperationRecord[] {
    return structuredClone(
      [...this.#operations.values()].filter(({ wait }) => wait && (!kind || wait.kind === kind)),
    )
  }

  /** Hands the operations that wait on this condition to their owners, which report them as running again. */
  conditionMet(kind: WaitKind, match: (wait: WaitCondition) => boolean = () => true): OperationRecord[] {
    const cleared = this.waiting(kind).filter(({ wait }) => match(wait!))
    return this.#wake(cleared, 'condition-met')
  }

  /** Hands the operations whose deadline has come to their owners. */
  sweepWaits(): OperationRecord[] {
    const expired = this.waiting().filter(({ wait }) => (wait?.deadlineAt ?? Number.NaN) <= Date.now())
    return this.#wake(expired, 'deadline')
  }

  #wake(records: OperationRecord[], reason: WakeReason): OperationRecord[] {
    for (const record of records) {
      try {
        this.#wakeHandlers.get(operationOwner(record.id))?.(record, reason)
      } catch (error) {
        console.warn('[jarn-operations] resume handler failed:', messageOf(error))
      }
    }
    return records
  }

  #isOwn({ account }: { account?: string }): boolean {
    return account === undefined || account === this.#account
  }

  #trim(): void {
    const open = this.#outcomes.filter(({ state }) => state === 'pending' || state === 'away')
    this.#outcomes = open.slice(-MAX_OPEN_OUTCOMES)
    const finished = [...this.#operations.values()].filter(({ status }) => isFinished(status))
    finished.sort((a, b) => a.updatedAt - b.updatedAt)
    for (const { id } of finished.slice(0, -MAX_FINISHED_OPERATIONS)) this.#operations.delete(id)
  }

  #whole(): OperationsSnapshot {
    return { operations: [...this.#operations.values()], outcomes: this.#outcomes, ...this.#counts }
  }

  #push(): void {
    runSteps('a change of the operations', () => this.#onChange?.(this.snapshot()))
  }

  #changed(): void {
    this.#trim()
    this.#history.write(this.#whole())
    this.#push()
  }
}
