import { hlcStamp, ownValue } from '../documents/stamps.ts'
import type { MemoryStore } from './memory-store.ts'
import { isSafeId, RESULT_CHECKS_SHARD } from './shard-names.ts'

const MARKS_MAX = 200
/** The terminal's results are listed by their operation ids. */
const OWNER = /^terminal:/

/** Records whether the user was told of these tasks' results. Returns whether anything changed. */
export function markResultChecks(
  store: MemoryStore,
  taskIds: readonly string[],
  mentioned: boolean,
): boolean {
  const { entries } = store.blobDoc(RESULT_CHECKS_SHARD)
  const marks = taskIds
    .filter((id) => isSafeId(id.replace(OWNER, '')))
    .slice(0, MARKS_MAX)
    .filter((id) => (ownValue(entries, id)?.value ?? false) !== mentioned)
    // A cleared mark is stored as false; a missing entry would return from another machine.
    .map(
      (id) =>
        [id, { at: hlcStamp(store.changeTime(), ownValue(entries, id)?.at), value: mentioned }] as const,
    )
  if (marks.length > 0) store.putEntries(RESULT_CHECKS_SHARD, marks)
  return marks.length > 0
}

export const mentionedResults = (store: MemoryStore): string[] =>
  Object.entries(store.blobDoc(RESULT_CHECKS_SHARD).entries).flatMap(([id, { value }]) =>
    value === true ? id : [],
  )
