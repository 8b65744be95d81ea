/*
 * Finds the status of a record in the shapes that services use, and tells whether it means closed.
 */
import { asObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'

export interface RecordStatus {
  name: string
  /** The service's own class of the status, such as "completed". */
  type: string
}

/**
 * Anchored at the start after any symbols, so "✅ Done" matches but "Unpaid" doesn't. The lookahead
 * keeps "Done soon" open.
 */
const CLOSED =
  /^\W*(?:done|completed?|closed|resolved|cancell?ed|merged|archived|duplicate|won['’]?t (?:do|fix)|fixed|shipped|released|deployed|paid|void(?:ed)?|uncollectible|refunded|rejected|declined|expired|deleted|trashed|finished|solved|ignored|inactive|ended|lost|won)\b(?![ -]*(?:soon|to|for)\b)/i

export function statusOf(record: JsonObject): RecordStatus | undefined {
  const { status, state, statusType, stateType } = record
  for (const [value, ownType] of [
    [status, statusType],
    [state, stateType],
  ]) {
    // A blank text falls through to the next pair, so `state` can still answer.
    if (typeof value === 'string' && value.trim()) return { name: value, type: textOr(ownType, '') }
    const { name, type } = asObject(value) ?? {}
    if (typeof name === 'string' || typeof type === 'string')
      return { name: textOr(name, ''), type: textOr(type, '') }
  }
  return undefined
}

/**
 * Either one is enough: "Shipped" with type "completed" is closed twice over.
 */
export const isClosed = ({ name, type }: RecordStatus): boolean => CLOSED.test(type) || CLOSED.test(name)
