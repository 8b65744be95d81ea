import { PAGE_KEYS } from '../../../../shared/kept/page-keys.ts'
import { parseJson } from '../../../../shared/util/json.ts'
import type { PageStorage } from '../../../shared/memory/store/backing.ts'

/** Where the page kept the list before the main process did. */
const LEGACY_KEY = PAGE_KEYS.mentionedResults.at

export type MentionedBridge = Pick<
  Window['jarn'],
  'resultChecksMentioned' | 'markResultChecks' | 'onResultChecksChanged'
>

/** The page's copy of the results that the user was told to check, in any window or on any device. */
export class MentionedResults {
  readonly #jarn: MentionedBridge
  readonly #onChange: () => void
  #ids = new Set<string>()
  /** Marks that the main process has not confirmed. They win over a list that was read before them. */
  readonly #pending = new Map<string, { mentioned: boolean }>()

  constructor(jarn: MentionedBridge, onChange: () => void) {
    this.#jarn = jarn
    this.#onChange = onChange
  }

  has(id: string): boolean {
    return this.#ids.has(id)
  }

  /** Follows the main process's list. Returns an unsubscribe function. */
  attach(storage: PageStorage): () => void {
    const legacy = parseJson(storage.getItem(LEGACY_KEY) ?? '')
    if (Array.isArray(legacy))
      this.mark(
        legacy.filter((id) => typeof id === 'string'),
        true,
      )
    storage.removeItem(LEGACY_KEY)
    void this.refresh()
    return this.#jarn.onResultChecksChanged((ids) => this.#apply(ids))
  }

  async refresh(): Promise<void> {
    const ids = await this.#jarn.resultChecksMentioned().catch(() => null)
    if (ids) this.#apply(ids)
  }

  mark(ids: readonly string[], mentioned: boolean): void {
    const changed = ids.filter((id) => this.has(id) !== mentioned)
    if (changed.length === 0) return
    const mark = { mentioned }
    for (const id of changed) this.#pending.set(id, mark)
    const settle = () => {
      for (const id of changed) if (this.#pending.get(id) === mark) this.#pending.delete(id)
    }
    this.#jarn.markResultChecks(changed, mentioned).then(settle, settle)
    this.#apply([...this.#ids])
  }

  #apply(ids: readonly string[]): void {
    const next = new Set(ids)
    for (const [id, { mentioned }] of this.#pending) next[mentioned ? 'add' : 'delete'](id)
    if (next.size === this.#ids.size && [...next].every((id) => this.has(id))) return
    this.#ids = next
    this.#onChange()
  }
}
