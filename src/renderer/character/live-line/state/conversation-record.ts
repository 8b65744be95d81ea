import { normText } from '../../../../shared/util/norm-text.ts'
import type { LineTurn } from '../session.ts'
import { masked } from './masked.ts'
import type { Owner } from './owner.ts'
import { RecentIds } from './recent-ids.ts'
import { DEFAULT_TITLE, type RecordStore, type StoredConversation } from './record-store.ts'

const TITLE_CHARS = 40
const HELD_TEXTS_MAX = 60

/** One line's conversation: what is saved of it, and which texts the service already has. */
export class ConversationRecord {
  readonly #store: RecordStore
  readonly #storeEpoch: number
  #deletions: number
  readonly #owner: Owner
  readonly #stored: StoredConversation
  readonly #resumed: boolean
  readonly #held = { user: new RecentIds(HELD_TEXTS_MAX), assistant: new RecentIds(HELD_TEXTS_MAX) }
  #lastHeldRole: LineTurn['role'] | undefined

  constructor(store: RecordStore, owner: Owner, resumeId?: string | null) {
    const earlier = resumeId ? store.find(resumeId) : undefined
    this.#store = store
    this.#storeEpoch = store.epoch
    this.#deletions = store.deletions
    this.#owner = owner
    this.#resumed = earlier !== undefined
    this.#stored = earlier ?? {
      id: crypto.randomUUID(),
      title: DEFAULT_TITLE,
      turns: [],
      linkedAsks: [],
      startedAt: Date.now(),
    }
  }

  get id(): string {
    return this.#stored.id
  }

  get turns(): readonly LineTurn[] {
    this.#forgetDeleted()
    return this.#stored.turns
  }

  setModel(model: string): void {
    this.#stored.model = model
  }

  /** Whether the last text that the service's conversation received is the user's. */
  get endsWithAsk(): boolean {
    return this.#lastHeldRole === 'user'
  }

  /** A turn that was spoken `outOfBand` is not in the service's conversation. */
  pushTurn(said: LineTurn, { outOfBand = false } = {}): void {
    const turn = { ...said, text: masked(said.text) }
    console.log(
      `[jarn-realtime] turn ${turn.role === 'user' ? 'user' : 'jarn'}: "${turn.text.slice(0, 100)}"`,
    )
    this.#forgetDeleted()
    this.#stored.turns.push(turn)
    if (!outOfBand) this.holdText(turn.role, turn.text)
    if (turn.role === 'user' && this.#stored.title === DEFAULT_TITLE)
      this.#stored.title = turn.text.trim().slice(0, TITLE_CHARS) || DEFAULT_TITLE
    this.#save()
    this.#owner.notify('onTurn', turn)
  }

  linkStartedAsk(ask: string): void {
    this.#forgetDeleted()
    this.#stored.linkedAsks.push({ ask: masked(ask), at: Date.now() })
    this.#save()
  }

  /** Notes that the service's conversation has this text, so that it is not added a second time. */
  holdText(role: LineTurn['role'], text: string): void {
    this.#held[role].add(normText(masked(text)))
    this.#lastHeldRole = role
  }

  holds(role: LineTurn['role'], text: string): boolean {
    return this.#held[role].has(normText(masked(text)))
  }

  /** Whether the text is part of a longer one that the service's conversation has. */
  holdsAsPart(role: LineTurn['role'], text: string): boolean {
    const part = normText(masked(text))
    return this.#held[role].some((held) => held !== part && ` ${held} `.includes(` ${part} `))
  }

  end(): void {
    this.#forgetDeleted()
    this.#stored.endedAt = Date.now()
    if (this.#resumed || this.#stored.turns.length > 0) this.#save()
  }

  #forgetDeleted(): void {
    if (this.#deletions === this.#store.deletions) return
    this.#deletions = this.#store.deletions
    Object.assign(this.#stored, { turns: [], linkedAsks: [], title: DEFAULT_TITLE, startedAt: Date.now() })
  }

  #save(): void {
    if (this.#storeEpoch === this.#store.epoch) this.#store.saveRealtimeSession(this.#stored)
  }
}
