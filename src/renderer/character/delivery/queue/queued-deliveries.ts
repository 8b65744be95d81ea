/*
 * Runs the queue of results that could not be said at once. Parking stores a beat and saves the
 * queue; a flush then lets the queue decide, and this class carries the decisions out through the
 * live session and the hub's cards. Whatever the voice takes is acknowledged at the hub and
 * reported to the owner. Methods that change the queue save it afterwards, so page storage follows
 * what is in memory.
 */
import { type OperationOutcome, operationId, operationOwner } from '../../../../shared/daily/operations.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import type { PageStorage } from '../../../shared/memory/store/backing.ts'
import type { CardBridge } from '../cards.ts'
import type { SpeakingSession } from '../free-line.ts'
import type { DeliveryBeat, NewBeat } from './beat.ts'
import { earlierLead, lateFactsLine } from './late-lines.ts'
import { runDeliveryOpening } from './opening.ts'
import { OutcomeDeliveryQueue, type QuestionState } from './outcome-queue.ts'
import { SavedQueue } from './saved-queue.ts'

/**
 * Least time between two tries to speak a queued beat.
 */
export const DELIVERY_RETRY_MS = 2500

type DelegatedKind = 'done' | 'awaiting_input'

export interface QueuedDeliveriesDeps {
  jarn: CardBridge & Pick<Window['jarn'], 'acknowledgeOperation'>
  storage: PageStorage
  /** Null while this is not the moment to speak. */
  freeSession(): SpeakingSession | null
  /** The hub's pending and away outcomes. */
  outcomes(): readonly OperationOutcome[]
  /** The coding agents' sessions, or null until they are known. */
  agentSessions(): readonly { sessionId: string; state: string }[] | null
  onParked(): void
  /** The voice has taken a line. The id is that of the operation that the line is about, if there is one. */
  onSpoken(operationId?: string): void
}

/**
 * A key that already names a terminal operation is used as it is; any other key is taken as a
 * session id and turned into a delegated operation's id.
 */
const delegatedOperationId = (key: string) =>
  operationOwner(key) === 'terminal' ? key : operationId('delegated', key)

/** Connects the delivery queue to the live line, the hub's cards and page storage. */
export class QueuedDeliveries {
  readonly #deps: QueuedDeliveriesDeps
  readonly #saved: SavedQueue
  #queue = new OutcomeDeliveryQueue()
  /**
   * Minus infinity lets the first try through without a wait.
   */
  #triedAt = Number.NEGATIVE_INFINITY

  constructor(deps: QueuedDeliveriesDeps) {
    this.#deps = deps
    this.#saved = new SavedQueue(deps.storage)
  }

  get size(): number {
    return this.#queue.size
  }

  parkSpoken(beat: NewBeat): void {
    this.#queue.park(beat, Date.now())
    this.#save()
    this.#deps.onParked()
  }

  /** Has the voice tell the facts of a coding session or a terminal command now. Returns whether it took them. */
  sayDelegated(kind: DelegatedKind, facts: string, key?: string): boolean {
    // Without a free session the optional call gives undefined, which counts as not taken, and
    // nothing is acknowledged.
    if (!this.#deps.freeSession()?.narrate('finding', facts)) return false
    console.log(`[jarn-delegated] ${kind} → spoken through the live line`)
    const operationId = key && delegatedOperationId(key)
    if (operationId) this.#acknowledge(operationId)
    this.#deps.onSpoken(operationId)
    return true
  }

  parkDelegated(kind: DelegatedKind, facts: string, key: string): void {
    // The operation id lets the beat be matched to the hub's outcome, and so to a card.
    this.parkSpoken({ kind, text: facts, key, operationId: delegatedOperationId(key) })
    console.log(`[jarn-delegated] ${kind} parked, the line is not free (${this.size} waiting, card filed)`)
  }

  retireQuestions(key: string): void {
    this.#queue.retireQuestions(key)
    this.#save()
  }

  dropReplies(): void {
    if (this.size === 0) return
    this.#queue.dropReplies()
    this.#save()
  }

  flushDelegatedAnnouncements(): void {
    if (this.size === 0) return
    const now = Date.now()
    // The pause holds back speech only. While it lasts, or while no session is free, the opening
    // still files cards and retires old beats.
    const lineFree = this.#deps.freeSession() !== null && now - this.#triedAt >= DELIVERY_RETRY_MS
    const changed = runDeliveryOpening(this.#queue, now, lineFree, {
      card: (beats) => this.#fileDeliveryCards(beats),
      speak: (beat, late, ageMs) => this.#speak(beat, late, ageMs),
      live: (beat) => this.#questionState(beat),
      resolved: ({ kind }, reason) => console.log(`[jarn-delivery] ${kind} retired (${reason})`),
    })
    if (changed) this.#save()
  }

  async fileRestored(): Promise<void> {
    // A rejection goes on to the caller and skips the save; the restored rows stay in memory and
    // are written again with the next save.
    await this.#saved.fileRestored(this.#deps.jarn)
    this.#save()
  }

  clear(): void {
    this.#queue = new OutcomeDeliveryQueue()
    // The restored rows must go before the save, which would otherwise write them back to storage.
    // The new queue also forgets which keys were finished.
    this.#saved.dropRestored()
    this.#save()
  }

  #speak({ kind, text, key, operationId }: DeliveryBeat, late: boolean, ageMs: number): boolean {
    // Set before the attempt, so that a refused or failed try starts the pause as well.
    this.#triedAt = Date.now()
    // These beats hold facts and not a line, so a late one gets a note about its age instead of a
    // new lead. sayDelegated does its own acknowledging and reporting.
    if (kind === 'done' || kind === 'awaiting_input')
      return this.sayDelegated(kind, late ? `${text}\n${lateFactsLine(ageMs)}` : text, key)
    const taken = this.#deps.freeSession()?.speak(late ? earlierLead(text) : text) ?? false
    if (taken && operationId) this.#acknowledge(operationId)
    if (taken) this.#deps.onSpoken(operationId)
    return taken
  }

  #fileDeliveryCards(beats: DeliveryBeat[]): string[] {
    const { jarn, outcomes } = this.#deps
    const cards = outcomes().filter(({ operationId }) =>
      beats.some((beat) => beat.operationId === operationId),
    )
    const carded = beats.filter(({ operationId }) => cards.some((card) => card.operationId === operationId))
    // Outcomes that are already away have their card and are not delivered again, but their beats
    // still count as carded below.
    const pendingIds = cards.filter(({ state }) => state === 'pending').map(({ id }) => id)
    if (pendingIds.length > 0) withoutWaiting(() => jarn.deliverOutcomes(pendingIds, 'away'))
    console.log(
      `[jarn-delivery] ${beats.length} waiting beat(s): ${carded.length} with a card, ${beats.length - carded.length} with none yet`,
    )
    // The queue marks the other proposed beats as tried, so they are not proposed for a card
    // again.
    return carded.map(({ id }) => id)
  }

  #questionState({ kind, key }: DeliveryBeat): QuestionState {
    const sessions = this.#deps.agentSessions()
    // Until the sessions are known a question must not look gone, or it would be retired unasked.
    // "unknown" leaves it in the queue.
    if (kind !== 'awaiting_input' || !key || !sessions) return 'unknown'
    const session = sessions.find(({ sessionId }) => sessionId === key)
    if (!session) return 'gone'
    return session.state === 'awaiting_input' ? 'waiting' : 'resolved'
  }

  #acknowledge(id: string): void {
    withoutWaiting(() => this.#deps.jarn.acknowledgeOperation(id))
  }

  #save(): void {
    this.#saved.save(this.#queue.list())
  }
}
