import { cutCharsSafe, cutValue } from '../util/cut-text.ts'
import { asObject, type JsonObject, numberOr, oneOf } from '../util/json.ts'
import { normText } from '../util/norm-text.ts'
import { oneLine } from '../util/one-line.ts'
import { presentFields } from '../util/present.ts'

const TEXT_MAX = 200
export const EVIDENCE_MAX = 160

/** The `sourceRef` of a goal that was imported from the backend. */
export const USER_MODEL_SERVER_GOAL_REF = 'server:goal'

const SOURCES = ['background', 'job', 'plan', 'stated', 'reflection', 'activity'] as const
const GOAL_STATUSES = ['open', 'done', 'dropped'] as const
const TASK_STATUSES = ['active', 'stale', 'done', 'dropped'] as const
const HELP_STATUSES = ['open', 'done', 'dropped'] as const

export type UserModelSource = (typeof SOURCES)[number]

interface EntryFields {
  id: string
  text: string
  source: UserModelSource
  confirmed: boolean
  evidence?: string
  /** Names the background task, job or plan goal that the entry mirrors. */
  sourceRef?: string
  rejected?: true
  /** The entry that replaced this duplicate. */
  mergedInto?: string
  /** The caps dropped it, not the user. */
  evicted?: true
  createdAt: number
  updatedAt: number
}

export interface UserGoal extends EntryFields {
  kind: 'goal'
  status: (typeof GOAL_STATUSES)[number]
  projectId?: string
  dueAt?: number
}

export interface UserTask extends EntryFields {
  kind: 'task'
  status: (typeof TASK_STATUSES)[number]
  projectId?: string
  lastSeen: number
}

export interface HelpArea extends EntryFields {
  kind: 'help_area'
  status: (typeof HELP_STATUSES)[number]
  /** How often it was seen. */
  count: number
  lastSeen: number
  app?: string
  route?: string
}

export type UserModelEntry = UserGoal | UserTask | HelpArea

/** The text as an entry stores it; "" for anything that is not a string. */
export const cleanUserModelText = (raw: unknown, max = TEXT_MAX): string =>
  typeof raw === 'string' ? cutCharsSafe(oneLine(raw), max).trimEnd() : ''

/** Texts that differ only in case, spacing and punctuation have the same key. */
export const userModelKey = (text: unknown): string => normText(cleanUserModelText(text))

export const userModelEntryKey = ({ kind, text }: UserModelEntry): string =>
  `${kind}:${userModelKey(text) || text}`

export const isLive = ({ status }: UserModelEntry): boolean => status !== 'done' && status !== 'dropped'

function withKindFields(common: EntryFields, raw: JsonObject): UserModelEntry | null {
  const project = presentFields({ projectId: cutValue(raw.projectId, 600) })
  const lastSeen = numberOr(raw.lastSeen, common.updatedAt)
  if (raw.kind === 'goal') {
    const status = oneOf(GOAL_STATUSES, raw.status)
    const dueAt = numberOr(raw.dueAt, 0)
    return status ? { kind: 'goal', ...common, status, ...project, ...(dueAt > 0 && { dueAt }) } : null
  }
  if (raw.kind === 'task') {
    const status = oneOf(TASK_STATUSES, raw.status)
    return status ? { kind: 'task', ...common, status, ...project, lastSeen } : null
  }
  const status = oneOf(HELP_STATUSES, raw.status)
  if (raw.kind !== 'help_area' || !status) return null
  const count = Math.max(1, Math.trunc(numberOr(raw.count, 1)))
  const place = presentFields({
    app: cleanUserModelText(raw.app, 60),
    route: cleanUserModelText(raw.route, 40),
  })
  return { kind: 'help_area', ...common, status, count, lastSeen, ...place }
}

/** Returns null for a record that is not a valid entry. Unknown fields are dropped. */
export function sanitizeUserModelEntry(value: unknown): UserModelEntry | null {
  const raw = asObject(value) ?? {}
  const id = cutValue(raw.id, 80)
  const text = cleanUserModelText(raw.text)
  const source = oneOf(SOURCES, raw.source)
  if (!id || !text || !source) return null
  const optional = presentFields({
    evidence: cleanUserModelText(raw.evidence, EVIDENCE_MAX),
    sourceRef: cutValue(raw.sourceRef, 200),
    rejected: raw.rejected === true,
    mergedInto: cutValue(raw.mergedInto, 80),
    evicted: raw.evicted === true,
  })
  const times = { createdAt: numberOr(raw.createdAt, 0), updatedAt: numberOr(raw.updatedAt, 0) }
  return withKindFields({ id, text, source, confirmed: raw.confirmed === true, ...optional, ...times }, raw)
}
