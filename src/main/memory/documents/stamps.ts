import { sameContent, stableStringify } from './stable-stringify.ts'

/** A value with the stamp of its last change. Stamps are times that may run ahead of the clock. */
export interface Stamped<Value = unknown> {
  at: number
  value: Value
}

/** Outranks the previous stamp even when this machine's clock is behind the one that made it. */
export const hlcStamp = (now: number, previous?: number): number =>
  previous === undefined ? now : Math.max(now, previous + 1)

/** The texts break a tie, so that both sides of a sync choose the same value. */
const outranks = (one: Stamped, other: Stamped) =>
  one.at === other.at ? stableStringify(one.value) > stableStringify(other.value) : one.at > other.at

/** The latest value of each id that is not dead, in the order in which the ids first appear. */
export function latestById<Value>(
  entries: [id: string, entry: Stamped<Value>][],
  dead: ReadonlySet<string>,
): Map<string, Stamped<Value>> {
  const latest = new Map<string, Stamped<Value>>()
  for (const [id, entry] of entries) {
    const held = latest.get(id)
    if (!dead.has(id) && (!held || outranks(entry, held))) latest.set(id, entry)
  }
  return latest
}

/** Ignores order: otherwise two machines would upload their own order to each other for ever. */
export const sameEntries = (
  one: ReadonlyMap<string, Stamped>,
  other: ReadonlyMap<string, Stamped>,
): boolean =>
  one.size === other.size &&
  [...one].every(
    ([id, { at, value }]) => at === other.get(id)?.at && sameContent(value, other.get(id)?.value),
  )

/** Reads a record by an id from outside, which may be "constructor" or "__proto__". */
export const ownValue = <Value>(record: Record<string, Value>, id: string): Value | undefined =>
  Object.hasOwn(record, id) ? record[id] : undefined
