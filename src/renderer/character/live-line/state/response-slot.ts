import { RecentIds } from './recent-ids.ts'

export const RESPONSE_ACK_TIMEOUT_MS = 5000
const CANCELLED_MAX = 16

/** "reply" is the voice model's own turn. The others say a text that the line supplied. */
export type ResponseKind = 'reply' | 'read-aloud' | 'answer' | 'beat'

export interface ActiveResponse {
  readonly kind: ResponseKind
  /** The user turn that was the newest when the response began. */
  readonly turnSeq: number
  readonly requestedAt: number
  /** Set when the service has acknowledged the response. */
  id?: string
  toolCalled: boolean
}

/** The service generates one response at a time. This tracks that response and the tool calls that block the next. */
export class ResponseSlot {
  /** A reply was asked for while the slot was busy. */
  replyOwed = false
  /** A tool or an override has acted since the last reply began. */
  actionTaken = false
  /** How the last response ended, for the log. */
  lastDone = ''
  readonly #turns: { readonly commitSeq: number }
  readonly #cancelled = new RecentIds(CANCELLED_MAX)
  #active: ActiveResponse | undefined
  #toolsPending = 0
  /** The request times of responses that were cancelled before the service had named them. */
  #unnamedCancels: number[] = []

  constructor(turns: { readonly commitSeq: number }) {
    this.#turns = turns
  }

  get active(): ActiveResponse | undefined {
    return this.#active
  }

  get inFlight(): boolean {
    return this.#active !== undefined
  }

  get toolPending(): boolean {
    return this.#toolsPending > 0
  }

  get busy(): boolean {
    return this.inFlight || this.toolPending
  }

  /** Call it just before sending "response.create". */
  take(kind: ResponseKind): ActiveResponse {
    if (kind === 'reply') this.actionTaken = false
    this.#active = { kind, turnSeq: this.#turns.commitSeq, requestedAt: Date.now(), toolCalled: false }
    return this.#active
  }

  free(): void {
    this.#active = undefined
  }

  /** Frees the slot when the service has not acknowledged its response in time, and returns whether it did. */
  reclaimIfUnacknowledged(): boolean {
    const active = this.#active
    if (!active || active.id || Date.now() - active.requestedAt <= RESPONSE_ACK_TIMEOUT_MS) return false
    console.warn('[jarn-realtime] response.create was never acknowledged — reclaiming the slot')
    this.free()
    return true
  }

  /** Frees the slot. The response's later events are dropped. */
  cancel(): void {
    if (this.#active?.id) this.#cancelled.add(this.#active.id)
    else if (this.#active) this.#unnamedCancels.push(this.#active.requestedAt)
    this.free()
  }

  wasCancelled(responseId: string): boolean {
    return this.#cancelled.has(responseId)
  }

  /** The service refused a request, because another response was running. Returns it, unless it was cancelled since. */
  refuse(): ActiveResponse | undefined {
    if (this.#takeUnnamedCancel()) return undefined
    const refused = this.#active
    this.free()
    // A reply that the service had begun itself was taken for the response to the request.
    if (refused?.id) this.take('reply').id = refused.id
    return refused
  }

  /** The service created a response. When hands-free, it starts replies itself. */
  acknowledge(responseId: string): void {
    if (this.#takeUnnamedCancel()) {
      this.#cancelled.add(responseId)
      return
    }
    const response = this.#active && !this.#active.id ? this.#active : this.take('reply')
    response.id = responseId
  }

  toolStarted(): void {
    this.#toolsPending += 1
    this.actionTaken = true
    if (this.#active) this.#active.toolCalled = true
  }

  toolEnded(): void {
    this.#toolsPending -= 1
  }

  /** Returns whether the request that the service has just accepted or refused was cancelled. It takes them in order. */
  #takeUnnamedCancel(): boolean {
    this.#unnamedCancels = this.#unnamedCancels.filter((at) => Date.now() - at <= RESPONSE_ACK_TIMEOUT_MS)
    return this.#unnamedCancels.shift() !== undefined
  }
}
