import { PAGE_KEYS } from '../../../../shared/kept/page-keys.ts'
import { parseJson } from '../../../../shared/util/json.ts'
import { validItems } from '../../../../shared/util/valid-items.ts'
import { z } from '../../../shared/backend/schema.ts'

const STORAGE_KEY = PAGE_KEYS.spokenConversations.at
const RECORDS_MAX = 20
const TURNS_MAX = 200
export const DEFAULT_TITLE = 'Voice conversation'

const storedRecord = z.looseObject({
  id: z.string(),
  title: z.string().catch(DEFAULT_TITLE),
  turns: validItems(z.object({ role: z.enum(['user', 'assistant']), text: z.string(), at: z.number() })),
  model: z.string().optional().catch(undefined),
  linkedAsks: validItems(z.object({ ask: z.string(), at: z.number() })),
  startedAt: z.number(),
  endedAt: z.number().optional().catch(undefined),
})

export type StoredConversation = z.infer<typeof storedRecord>

/** The conversations of live lines, in page storage. A page has one store. */
export class RecordStore {
  readonly #storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>
  #epoch = 0
  #deletions = 0

  constructor(storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>) {
    this.#storage = storage
  }

  /** Changes when the store is cleared. */
  get epoch(): number {
    return this.#epoch
  }

  /** Grows each time the user has something deleted. A line that is still open then keeps only what is said afterwards. */
  get deletions(): number {
    return this.#deletions
  }

  find(id: string): StoredConversation | undefined {
    return this.#readAll().find((record) => record.id === id)
  }

  latestResumableSessionId(maxAgeMs: number): string | undefined {
    const endOf = (record: StoredConversation) => record.endedAt ?? record.startedAt
    return this.#readAll()
      .filter((record) => Date.now() - endOf(record) <= maxAgeMs)
      .sort((a, b) => endOf(b) - endOf(a))[0]?.id
  }

  saveRealtimeSession(record: StoredConversation): void {
    const others = this.#readAll().filter(({ id }) => id !== record.id)
    const bounded = { ...record, turns: record.turns.slice(-TURNS_MAX) }
    try {
      this.#storage.setItem(STORAGE_KEY, JSON.stringify([...others, bounded].slice(-RECORDS_MAX)))
    } catch (error) {
      console.warn('[jarn-realtime] the conversation was not saved', error)
    }
  }

  /** For a deletion of the user's. */
  forget(): void {
    this.#deletions += 1
    this.#storage.removeItem(STORAGE_KEY)
  }

  /** For an account change. A line that is still open saves nothing afterwards. */
  clear(): void {
    this.#epoch += 1
    this.#storage.removeItem(STORAGE_KEY)
  }

  #readAll(): StoredConversation[] {
    try {
      return validItems(storedRecord).parse(parseJson(this.#storage.getItem(STORAGE_KEY) ?? ''))
    } catch {
      return []
    }
  }
}
