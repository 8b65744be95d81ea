import { asObject, numberOr } from '../util/json.ts'
import { listOf } from '../util/present.ts'
import {
  type HelpArea,
  isLive,
  sanitizeUserModelEntry,
  type UserGoal,
  type UserModelEntry,
  type UserTask,
  userModelEntryKey,
} from './entry.ts'

/** For the live and done entries of one list. */
export const MAX_USER_MODEL_ENTRIES = 40
const MAX_USER_MODEL_DROPPED = 20

/** Each list is in rank order. */
export interface UserModel {
  goals: UserGoal[]
  tasks: UserTask[]
  help: HelpArea[]
  updatedAt: number
  /** Entries that were last changed at or before this time are not in the model. */
  wipedAt?: number
}

export const emptyUserModel = (now = 0): UserModel => ({ goals: [], tasks: [], help: [], updatedAt: now })

export const allEntries = ({ goals, tasks, help }: UserModel): UserModelEntry[] => [
  ...goals,
  ...tasks,
  ...help,
]

const newerFirst = (a: UserModelEntry, b: UserModelEntry) =>
  b.updatedAt - a.updatedAt || Number(b.id > a.id) - Number(b.id < a.id)

const standing = (entry: UserModelEntry) => (!isLive(entry) ? 2 : entry.status === 'stale' ? 1 : 0)

const rank = (a: UserModelEntry, b: UserModelEntry) =>
  standing(a) - standing(b) || Number(b.confirmed) - Number(a.confirmed) || newerFirst(a, b)

/** Live entries come first, done ones fill the room that is left, and dropped ones have a cap of their own. */
export function capList<Entry extends UserModelEntry>(entries: readonly Entry[], keepDropped = false) {
  const sorted = entries.toSorted(rank)
  const done = sorted.filter(({ status }) => status === 'done')
  const dropped = sorted.filter(({ status }) => status === 'dropped')
  const kept = [
    ...[...sorted.filter(isLive), ...done].slice(0, MAX_USER_MODEL_ENTRIES),
    ...(keepDropped ? dropped : dropped.slice(0, MAX_USER_MODEL_DROPPED)),
  ]
  const keptIds = new Set(kept.map(({ id }) => id))
  return { kept, evicted: sorted.filter(({ id }) => !keptIds.has(id)) }
}

interface FoldOptions {
  wipedAt?: number
  /** Skips the caps. */
  all?: boolean
}

/** Keeps the newest entry of each kind and key, so the result does not depend on the order of the entries. */
export function userModelFromEntries(
  raw: readonly unknown[],
  now = 0,
  { wipedAt = 0, all = false }: FoldOptions = {},
): UserModel {
  const entries = raw
    .flatMap((value) => sanitizeUserModelEntry(value) ?? [])
    .filter(({ mergedInto, updatedAt }) => !mergedInto && (wipedAt === 0 || updatedAt > wipedAt))
  const winners = [...Map.groupBy(entries, userModelEntryKey).values()].map(
    (group) => group.sort(newerFirst)[0]!,
  )
  const listed = <Entry extends UserModelEntry>(list: Entry[]) => (all ? list.sort(rank) : capList(list).kept)
  return {
    goals: listed(winners.filter((entry) => entry.kind === 'goal')),
    tasks: listed(winners.filter((entry) => entry.kind === 'task')),
    help: listed(winners.filter((entry) => entry.kind === 'help_area')),
    updatedAt: winners.reduce((latest, { updatedAt }) => Math.max(latest, updatedAt), now),
    ...(wipedAt !== 0 && { wipedAt }),
  }
}

/** Folds a model that came from another process. */
export function sanitizeUserModel(value: unknown): UserModel {
  const { goals, tasks, help, updatedAt } = asObject(value) ?? {}
  const model = userModelFromEntries([goals, tasks, help].flatMap(listOf))
  return { ...model, updatedAt: numberOr(updatedAt, 0) || model.updatedAt }
}
