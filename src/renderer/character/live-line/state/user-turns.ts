import { RecentIds } from './recent-ids.ts'

const INTERRUPTED_MAX = 32
const NUMBERED_ITEMS_MAX = 32
/** The service may not report the end of speech whose audio the line has cleared. */
const SPEECH_MAX_MS = 30_000

export interface UserTurn {
  text: string
  at: number
  commitSeq: number
}

/** Numbers the user's turns, spoken and typed, so that work for an older turn can tell that it is stale. */
export class UserTurns {
  /** The transcript so far of the turn in progress. */
  partial = ''
  /** The text of the turn whose reply has not become audible yet. */
  thinkingAbout = ''
  readonly #interrupted = new RecentIds(INTERRUPTED_MAX)
  #items: { itemId: string; seq: number }[] = []
  #partialItemId = ''
  #commitSeq = 0
  #lastCommitItemId = ''
  #interceptEpoch = 0
  #speechStartedAt = 0
  #last: UserTurn | undefined

  get commitSeq(): number {
    return this.#commitSeq
  }

  /** Empty when the newest turn was typed. */
  get lastCommitItemId(): string {
    return this.#lastCommitItemId
  }

  /** The last turn whose words are known. */
  get last(): UserTurn | undefined {
    return this.#last
  }

  /** The service hears the user speak, in a conversation window or on a hands-free line. */
  get speaking(): boolean {
    return Date.now() - this.#speechStartedAt < SPEECH_MAX_MS
  }

  set speaking(speaking: boolean) {
    this.#speechStartedAt = speaking ? Date.now() : 0
  }

  /** Starts a turn: a spoken one with its item, or a typed one. Returns its number. */
  commit(itemId = ''): number {
    this.#commitSeq += 1
    this.#lastCommitItemId = itemId
    if (itemId) this.#items = [...this.#items, { itemId, seq: this.#commitSeq }].slice(-NUMBERED_ITEMS_MAX)
    return this.#commitSeq
  }

  /** The partial of an earlier item is dropped, because an interrupted turn never gets its final transcript. */
  appendPartial(itemId: string, delta: string): void {
    this.partial = itemId === this.#partialItemId ? this.partial + delta : delta
    this.#partialItemId = itemId
  }

  /** A transcript may arrive after a newer turn was committed. */
  seqOf(itemId: string): number | undefined {
    return this.#items.find((item) => item.itemId === itemId)?.seq
  }

  /** Records the words of turn `commitSeq`, unless those of a newer turn are already known. */
  land(text: string, commitSeq = this.#commitSeq): void {
    if (this.#last && this.#last.commitSeq > commitSeq) return
    this.#last = { text, at: Date.now(), commitSeq }
    if (commitSeq === this.#commitSeq) this.thinkingAbout = text
  }

  /** A press, a hard interrupt or a closing makes all pending work for the current turn stale. */
  supersede(): void {
    this.#interceptEpoch += 1
  }

  /** Returns a function that tells whether no turn was committed and `supersede` was not called since. */
  watch(): () => boolean {
    const seq = this.#commitSeq
    const epoch = this.#interceptEpoch
    return () => seq === this.#commitSeq && epoch === this.#interceptEpoch
  }

  /** Later events of the newest spoken turn are dropped. */
  interruptLast(): void {
    if (this.#lastCommitItemId) this.#interrupted.add(this.#lastCommitItemId)
  }

  wasInterrupted(itemId: string): boolean {
    return this.#interrupted.has(itemId)
  }
}
