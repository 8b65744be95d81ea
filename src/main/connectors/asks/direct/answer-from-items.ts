/*
 * Turns the records of a list read into a spoken count, a card and a walk, without a model.
 * Records are filtered to the open ones if the ask wants that, sorted by creation time, and turned
 * into items. The count comes from the records, while card and walk each show a limited part of
 * the items and say how many more there are.
 */
import type { ConnectorWalk } from '../../../../shared/connectors/asks.ts'
import type { ConnectorResultCard } from '../../../../shared/connectors/result-card.ts'
import { isPlainObject, type JsonObject } from '../../../../shared/util/json.ts'
import { itemFrom } from '../../results/items.ts'
import { MAX_RESULT_ITEMS, MAX_WALK_ITEMS } from '../../results/limits.ts'
import { countLine, withWalkOffer } from '../answers/count-line.ts'
import { walkOf } from '../answers/walk.ts'
import { isClosed, statusOf } from './record-status.ts'

/** An answer that no model wrote. */
export interface DirectAnswer {
  text: string
  /** How many items it counts. */
  total: number
  /**
   * Passed on from the records. When false, total is only a lower bound.
   */
  complete: boolean
  card?: ConnectorResultCard
  walk?: ConnectorWalk
}

export interface ListedRecords {
  /** The service's spoken name. */
  service: string
  ask: string
  records: readonly unknown[]
  /** They are the whole list. */
  complete: boolean
  /** The ask wants only what is open. */
  open: boolean
}

const createdAt = ({ createdAt, created_at, created }: JsonObject): number => {
  // Below 1e11 a number is taken as seconds: 1,700,000,000 becomes 1,700,000,000,000, while a
  // value already in milliseconds stays as it is.
  const time = createdAt ?? created_at ?? created
  // Some services give seconds.
  if (typeof time === 'number') return time < 1e11 ? time * 1000 : time
  return typeof time === 'string' ? Date.parse(time) : Number.NaN
}

/**
 * A single record without a readable date keeps the whole list in the service's order, since NaN
 * would make the sort unreliable.
 */
function newestFirst(records: readonly JsonObject[]): readonly JsonObject[] {
  const times = new Map(records.map((record) => [record, createdAt(record)]))
  return [...times.values()].some(Number.isNaN)
    ? records
    : records.toSorted((one, other) => times.get(other)! - times.get(one)!)
}

/** Counts and names the records. Returns undefined when they don't say which of them are open. */
export function answerFromItems({
  service,
  ask,
  records,
  complete,
  open,
}: ListedRecords): DirectAnswer | undefined {
  const objects = records.filter(isPlainObject)
  const statuses = new Map(objects.map((record) => [record, statusOf(record)]))
  // An empty list passes this check and is answered with a count of 0.
  if (open && objects.length > 0 && ![...statuses.values()].some(Boolean)) return undefined
  const kept = newestFirst(
    objects.filter((record) => {
      // A record without a status counts as open, as long as some other record has one.
      const status = open && statuses.get(record)
      return !status || !isClosed(status)
    }),
  )
  // Counted before items are made, so a record that yields no item still counts.
  const total = kept.length
  const items = kept.flatMap((record) => itemFrom(record) ?? [])
  const held = items.slice(0, MAX_WALK_ITEMS)
  // With 3 records counted and 3 held, more is 0 for a complete list, but 1 for a partial one, so
  // that the walk doesn't pass for the whole.
  const walk = walkOf(service, held, total - held.length || (complete ? 0 : 1))
  const shown = items.slice(0, MAX_RESULT_ITEMS)
  return {
    ...withWalkOffer(countLine({ service, ask, total, complete, latest: items[0] }), walk),
    total,
    complete,
    ...(shown.length > 0 && {
      card: { service, kind: 'found', items: shown, more: Math.max(0, total - shown.length) },
    }),
  }
}
