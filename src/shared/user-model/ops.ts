import { type JsonObject, numberOr } from '../util/json.ts'
import { objectsOf, presentFields } from '../util/present.ts'
import {
  cleanUserModelText,
  isLive,
  sanitizeUserModelEntry,
  type UserModelEntry,
  type UserModelSource,
  userModelEntryKey,
} from './entry.ts'
import { allEntries, capList, type UserModel, userModelFromEntries } from './fold.ts'

interface AddOp {
  op: 'add'
  kind: UserModelEntry['kind']
  text: string
  source: UserModelSource
  sourceRef?: string
  evidence?: string
  projectId?: string
  confirmed?: boolean
  dueAt?: number
  app?: string
  route?: string
}

interface EntryOp {
  id: string
  /** The op applies only while the entry's `updatedAt` is not later. */
  ifUnchangedSince?: number
  ifUnconfirmed?: boolean
}

export type UserModelOp =
  | AddOp
  | (EntryOp & { op: 'update'; text?: string; evidence?: string; seen?: boolean })
  | (EntryOp & { op: 'complete'; evidence?: string })
  | (EntryOp & { op: 'confirm' | 'drop' | 'stale' })

function newEntry(op: JsonObject, now: number): UserModelEntry | null {
  const { kind, text, source, sourceRef, evidence, projectId, confirmed, dueAt, app, route } = op
  return sanitizeUserModelEntry({
    kind,
    text,
    source,
    sourceRef,
    evidence,
    projectId,
    confirmed,
    dueAt,
    app,
    route,
    id: `um-${crypto.randomUUID()}`,
    status: kind === 'task' ? 'active' : 'open',
    createdAt: now,
    updatedAt: now,
  })
}

const sighting = (entry: UserModelEntry, now: number) => ({
  lastSeen: now,
  ...(entry.status === 'stale' && { status: 'active' }),
})

/**
 * The fields that an "add" changes in the live entry of the same key. The entry keeps its first reference: otherwise
 * two sources with one text would take it from each other at every pass.
 */
function repeatedAdd(held: UserModelEntry, added: UserModelEntry, now: number): JsonObject {
  const { id, text, source, createdAt, updatedAt, ...details } = added
  return {
    ...details,
    ...sighting(held, now),
    sourceRef: held.sourceRef ?? added.sourceRef,
    confirmed: held.confirmed || added.confirmed,
    ...(held.kind === 'help_area' && { count: held.count + 1 }),
  }
}

/** The fields that an op other than "add" changes. */
function changeOf(entry: UserModelEntry, op: JsonObject, now: number): JsonObject {
  if (entry.updatedAt > numberOr(op.ifUnchangedSince, Number.POSITIVE_INFINITY)) return {}
  if (op.ifUnconfirmed === true && entry.confirmed) return {}
  const evidence = presentFields({ evidence: cleanUserModelText(op.evidence) })
  switch (op.op) {
    case 'update':
      return {
        ...presentFields({ text: cleanUserModelText(op.text) }),
        ...evidence,
        ...(op.seen === true && sighting(entry, now)),
      }
    case 'confirm':
      // Confirming a finished goal reopens it.
      return { confirmed: true, ...(entry.kind === 'goal' && { status: 'open', evicted: false }) }
    case 'complete':
      return { status: 'done', ...evidence }
    case 'drop':
      return { status: 'dropped' }
    case 'stale':
      return entry.status === 'active' ? { status: 'stale' } : {}
    default:
      return {}
  }
}

/** Applies the ops in order and then the caps. Malformed ops are ignored, because they may come from a page. */
export function applyUserModelOps(
  before: UserModel,
  ops: readonly unknown[],
  now: number,
  { keepDropped = false } = {},
): { model: UserModel; changed: UserModelEntry[] } {
  const entries = new Map(allEntries(before).map((entry) => [entry.id, entry]))
  const changed = new Map<string, UserModelEntry>()

  function put(entry: UserModelEntry): void {
    entries.set(entry.id, entry)
    changed.set(entry.id, entry)
  }
  function change(entry: UserModelEntry, fields: JsonObject): void {
    const next = sanitizeUserModelEntry({ ...entry, ...fields })
    if (next && JSON.stringify(next) !== JSON.stringify(sanitizeUserModelEntry(entry)))
      put({ ...next, updatedAt: now })
  }
  function add(added: UserModelEntry): void {
    const key = userModelEntryKey(added)
    const held = [...entries.values()].find((entry) => userModelEntryKey(entry) === key)
    if (held && isLive(held)) {
      change(held, repeatedAdd(held, added, now))
      return
    }
    if (held) {
      // The finished entry may have a later time, from another machine's clock, and would then win the fold.
      change(held, { mergedInto: added.id })
      entries.delete(held.id)
    }
    put(added)
  }

  for (const op of objectsOf(ops)) {
    const entry = op.op === 'add' ? newEntry(op, now) : entries.get(String(op.id))
    if (entry && op.op === 'add') add(entry)
    else if (entry) change(entry, changeOf(entry, op, now))
  }

  const fold = () => userModelFromEntries([...entries.values()], now, { wipedAt: before.wipedAt, all: true })
  const uncapped = fold()
  for (const list of [uncapped.goals, uncapped.tasks, uncapped.help])
    for (const entry of capList<UserModelEntry>(list).evicted.filter(isLive))
      change(entry, { status: 'dropped', evicted: true })

  const after = fold()
  const model = {
    ...after,
    goals: capList(after.goals, keepDropped).kept,
    tasks: capList(after.tasks, keepDropped).kept,
    help: capList(after.help, keepDropped).kept,
    updatedAt: changed.size > 0 ? after.updatedAt : before.updatedAt,
  }
  return { model, changed: [...changed.values()] }
}
