import {
  sanitizeUserModelEntry,
  USER_MODEL_SERVER_GOAL_REF,
  type UserModelEntry,
  userModelEntryKey,
  userModelKey,
} from '../../../shared/user-model/entry.ts'
import { allEntries, type UserModel, userModelFromEntries } from '../../../shared/user-model/fold.ts'
import { applyUserModelOps } from '../../../shared/user-model/ops.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import { emptyBlobDoc, mergeBlobDocs } from '../documents/blob-doc.ts'
import { applyLocalWrite } from '../documents/local-write.ts'
import { hlcStamp, ownValue } from '../documents/stamps.ts'
import { deadIds, wipedServerGoalId } from '../documents/tombstones.ts'
import type { MemoryStore } from './memory-store.ts'
import { USER_MODEL_SHARD } from './shard-names.ts'

const OPS_MAX = 60

const storedEntries = (store: MemoryStore) =>
  Object.values(store.blobDoc(USER_MODEL_SHARD).entries).flatMap(
    ({ value }) => sanitizeUserModelEntry(value) ?? [],
  )

function liveModelValues(store: MemoryStore): UserModelEntry[] {
  const dead = deadIds(store.currentDoc().forgotten)
  return storedEntries(store).filter(({ id }) => !dead.has(id))
}

/** Forgets the entries that fit, here and on the other machines. Returns whether there were any. */
export function forgetUserModelEntries(
  store: MemoryStore,
  fits: (entry: UserModelEntry) => boolean,
): boolean {
  const forgotten = storedEntries(store)
    .filter(fits)
    .map(({ id }) => id)
  if (forgotten.length === 0) return false
  store.replaceDoc(applyLocalWrite(store.currentDoc(), { forgotten }, store.changeTime()).doc, 'local')
  const { doc } = mergeBlobDocs(store.blobDoc(USER_MODEL_SHARD), emptyBlobDoc(), store.currentDoc().forgotten)
  store.replaceBlobDoc(USER_MODEL_SHARD, doc, 'local')
  return true
}

export const readUserModel = (store: MemoryStore, { all = false } = {}): UserModel =>
  userModelFromEntries(liveModelValues(store), 0, { all, wipedAt: store.userModelWipedAt() })

/** The keys of the stored goals that were imported from the backend and last changed by the given time. */
export const serverGoalKeys = (store: MemoryStore, until = Number.POSITIVE_INFINITY): string[] =>
  storedEntries(store)
    .filter(({ sourceRef, updatedAt }) => sourceRef === USER_MODEL_SERVER_GOAL_REF && updatedAt <= until)
    .map(({ text }) => userModelKey(text))

/** Whether a wipe on any machine removed the goal. The backend still has it and would import it again. */
function serverGoalBlocked(store: MemoryStore, key: string): boolean {
  const wipedAt = store.userModelWipedAt()
  return (
    store.wipedServerGoals().includes(key) ||
    store.isForgotten(wipedServerGoalId(key)) ||
    (wipedAt !== 0 && serverGoalKeys(store, wipedAt).includes(key))
  )
}

export function putUserModelEntries(store: MemoryStore, changed: readonly UserModelEntry[]): void {
  const { entries } = store.blobDoc(USER_MODEL_SHARD)
  const now = store.changeTime()
  const stamped = changed.map(
    (value) => [value.id, { at: hlcStamp(now, ownValue(entries, value.id)?.at), value }] as const,
  )
  store.putEntries(USER_MODEL_SHARD, stamped)
}

/** The entries that lost the fold to one that another machine made for the same thing, marked as merged. */
function mergedDuplicates(store: MemoryStore, model: UserModel, now: number): UserModelEntry[] {
  const winners = new Map(allEntries(model).map((entry) => [userModelEntryKey(entry), entry.id]))
  return liveModelValues(store).flatMap((entry) => {
    const winner = winners.get(userModelEntryKey(entry))
    // A new time would store a wiped entry again.
    const isWiped = entry.updatedAt <= store.userModelWipedAt()
    if (!winner || winner === entry.id || entry.mergedInto || entry.status === 'dropped' || isWiped) return []
    return { ...entry, mergedInto: winner, updatedAt: now }
  })
}

/** Returns whether the shard changed. */
export function storeUserModelOps(store: MemoryStore, requested: readonly JsonObject[]): boolean {
  const isBlocked = ({ op, sourceRef, text }: JsonObject) =>
    op === 'add' && sourceRef === USER_MODEL_SERVER_GOAL_REF && serverGoalBlocked(store, userModelKey(text))
  const ops = requested.slice(0, OPS_MAX).filter((op) => !isBlocked(op))
  if (ops.length === 0) return false

  const now = store.changeTime()
  const before = readUserModel(store, { all: true })
  const changed = [
    ...mergedDuplicates(store, before, now),
    ...applyUserModelOps(before, ops, now, { keepDropped: true }).changed,
  ]
  if (changed.length > 0) putUserModelEntries(store, changed)
  return changed.length > 0
}
