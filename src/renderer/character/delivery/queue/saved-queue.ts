import { PAGE_KEYS } from '../../../../shared/kept/page-keys.ts'
import { REDACTED } from '../../../../shared/redaction/redact.ts'
import { maskSecretsForUser } from '../../../../shared/redaction/scrub/shapes.ts'
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import type { PageStorage } from '../../../shared/memory/store/backing.ts'
import { type CardBridge, fileAsCards } from '../cards.ts'
import type { DeliveryBeat } from './beat.ts'

export const DELIVERY_QUEUE_KEY = PAGE_KEYS.deliveryQueue.at
const SHOWABLE_MAX_AGE_MS = 7 * 24 * 60 * 60_000

function isBeat(value: unknown): value is DeliveryBeat {
  const row = asObject(value)
  return typeof row?.id === 'string' && typeof row.text === 'string' && Number.isFinite(row.at)
}

/** A result that no card holds. A row with an operation is in the hub's own history. */
const isShowable = ({ kind, text, at, operationId, asks }: DeliveryBeat) =>
  kind === 'outcome' && !operationId && !asks && text.trim() !== '' && Date.now() - at <= SHOWABLE_MAX_AGE_MS

/** The queue's copy in page storage. What an earlier launch left there is shown as cards and never spoken. */
export class SavedQueue {
  readonly #storage: PageStorage
  #restored: DeliveryBeat[]

  constructor(storage: PageStorage) {
    const rows = parseJson(storage.getItem(DELIVERY_QUEUE_KEY) ?? '')
    this.#storage = storage
    this.#restored = Array.isArray(rows) ? rows.filter(isBeat).filter(isShowable) : []
  }

  save(beats: readonly DeliveryBeat[]): void {
    const rows = [...this.#restored, ...beats.filter(({ kind }) => kind !== 'reply')].map((beat) => ({
      ...beat,
      text: maskSecretsForUser(beat.text, REDACTED),
    }))
    try {
      if (rows.length > 0) this.#storage.setItem(DELIVERY_QUEUE_KEY, JSON.stringify(rows))
      else this.#storage.removeItem(DELIVERY_QUEUE_KEY)
    } catch (error) {
      console.warn('[jarn-delivery] the queue was not saved:', error)
    }
  }

  /** Rejects when the hub fails, and then keeps the rows for the next launch. */
  async fileRestored(jarn: CardBridge): Promise<void> {
    const newestFirst = this.#restored.toSorted((a, b) => b.at - a.at)
    if (newestFirst.length === 0) return
    await fileAsCards(jarn, newestFirst, 'web-answer')
    console.log(
      `[jarn-delivery] relaunch: ${newestFirst.length} saved result(s) filed in the away list, none spoken`,
    )
    this.dropRestored()
  }

  dropRestored(): void {
    this.#restored = []
  }
}
