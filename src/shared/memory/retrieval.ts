/*
 * Picks the saved memories that suit a query and ranks them. Conflicts are worked out first over
 * the whole list, then each item passes the filters, gets a score and a status, and is sorted and
 * cut to the limit. One reading of the time serves all these steps, so they agree on what is
 * current. The query's words affect the order alone: an item that matches none of them can still
 * be returned.
 */
import { listOf } from '../util/present.ts'
import {
  isCurrent,
  isFresh,
  isRecallable,
  isStatement,
  type MemoryItem,
  type MemoryKind,
  type MemorySource,
  TASK_KINDS,
} from './item.ts'
import { tokenizeForScore } from './keywords.ts'
import { isForeignMachineFact } from './machine-local.ts'
import { namesProject, type ProjectNames, projectName, sameMemoryProject } from './project.ts'
import { conflictingMemoryIds } from './slots.ts'

const DEFAULT_LIMIT = 6
/**
 * The recency bonus falls from 10 to about 3.7 over this span.
 */
const RECENCY_MS = 30 * 86_400_000
const SOURCE_POINTS: Record<MemorySource, number> = { explicit: 40, observation: 15, voice: 10, task: 0 }

export interface MemoryQuery extends ProjectNames {
  query?: string
  /** The default is every kind but "script" and "vocab". */
  kinds?: readonly MemoryKind[]
  /**
   * "all" and an absent scope both let every item through.
   */
  scope?: 'global' | 'project' | 'project-or-global' | 'all'
  /** Project names or ids. */
  excludeProjects?: readonly string[]
  includeSuperseded?: boolean
  includeConflicts?: boolean
  includeStale?: boolean
  /** When the field is present, even without a value, other machines' local facts are left out. */
  deviceId?: string | null
  /**
   * Stands in for the present in validity, staleness, conflicts and recency.
   */
  asOf?: number
  limit?: number
}

export interface RetrievedMemory extends ProjectNames {
  item: MemoryItem
  score: number
  fact: string
  source: MemorySource
  sourceLabel: string
  timestamp: number
  confidence: 'user-confirmed' | 'observed' | 'inferred'
  /**
   * A conflict takes precedence over "superseded". `replacedBy` may be absent with any status.
   */
  supersession: { status: 'current' | 'superseded' | 'conflicting'; replacedBy?: string }
}

/**
 * Entities and labels count too, so a query can find an item by its app or project when the text
 * names neither.
 */
function recordSearchTokens(item: MemoryItem & { subject?: unknown; tags?: unknown }): Set<string> {
  const { project, app, url, tool, file } = item.entities
  const parts = [item.text, project, app, url, tool, file, item.sourceLabel, item.claimKey, item.subject]
  return tokenizeForScore(
    [...parts, ...listOf(item.tags)].filter((part) => typeof part === 'string').join(' '),
  )
}

function matchPoints(item: MemoryItem, queryTokens: ReadonlySet<string>): number {
  if (queryTokens.size === 0) return 0
  const tokens = recordSearchTokens(item)
  let hits = 0
  for (const token of queryTokens) if (tokens.has(token)) hits++
  // The first part stops growing at three hits, and the second rewards the share of the query that
  // is covered. Two hits of three words give 50 + 16.7.
  return Math.min(75, 25 * hits) + (25 * hits) / queryTokens.size
}

/**
 * An unpinned item without a match reaches at most 96, so a pinned one, at over 101, always
 * precedes it.
 */
export function scoreMemoryRecord(item: MemoryItem, queryTokens: ReadonlySet<string>, now: number): number {
  const pinPoints = item.pinned === true ? 100 : 0
  const kindPoints = isStatement(item) ? 45 : TASK_KINDS.includes(item.kind) ? 0 : 35
  // A creation time in the future counts as age zero, or the bonus would exceed 10.
  const recency = 10 * Math.exp(-Math.max(0, now - item.createdAt) / RECENCY_MS)
  return 1 + pinPoints + SOURCE_POINTS[item.source] + kindPoints + matchPoints(item, queryTokens) + recency
}

function inScope({ entities }: MemoryItem, query: MemoryQuery): boolean {
  if (query.scope === 'global') return !namesProject(entities)
  if (query.scope === 'project') return sameMemoryProject(query, entities)
  return query.scope !== 'project-or-global' || !namesProject(entities) || sameMemoryProject(query, entities)
}

function recordOf(
  item: MemoryItem,
  score: number,
  status: RetrievedMemory['supersession']['status'],
): RetrievedMemory {
  const { source } = item
  return {
    item,
    score,
    fact: item.text,
    source,
    sourceLabel: item.sourceLabel || source,
    project: item.entities.project,
    projectId: item.entities.projectId,
    timestamp: item.createdAt,
    confidence: source === 'explicit' ? 'user-confirmed' : source === 'observation' ? 'observed' : 'inferred',
    supersession: { status, replacedBy: item.supersededBy },
  }
}

/** The items that pass the query's filters, best first. */
export function retrieveMemoryRecords(
  items: readonly MemoryItem[],
  query: MemoryQuery = {},
): RetrievedMemory[] {
  const now = query.asOf ?? Date.now()
  // Takes the unfiltered list, so an item can conflict with one that the query's filters leave
  // out.
  const conflicting = conflictingMemoryIds(items, now)
  // Empty names must go: an item without a project also compares as "", and would be excluded with
  // them.
  const excluded = new Set(query.excludeProjects?.map(projectName).filter(Boolean))
  const tokens = tokenizeForScore(query.query ?? '')

  const isExcluded = ({ project, projectId }: ProjectNames) =>
    excluded.size > 0 && (excluded.has(projectName(project)) || excluded.has(projectName(projectId)))
  const passes = (item: MemoryItem) =>
    (query.kinds ? query.kinds.includes(item.kind) : isRecallable(item)) &&
    !isExcluded(item.entities) &&
    inScope(item, query) &&
    (query.includeSuperseded || isCurrent(item, now)) &&
    (query.includeConflicts || !conflicting.has(item.id)) &&
    (query.includeStale || isFresh(item, now)) &&
    !('deviceId' in query && isForeignMachineFact(item, query.deviceId))
  const statusOf = (item: MemoryItem) =>
    conflicting.has(item.id) ? 'conflicting' : isCurrent(item, now) ? 'current' : 'superseded'

  // Filtering comes before the cut, so rejected items use up no places. Equal scores put the newer
  // item first, and a negative limit returns nothing.
  return items
    .filter(passes)
    .map((item) => recordOf(item, scoreMemoryRecord(item, tokens, now), statusOf(item)))
    .sort((a, b) => b.score - a.score || b.timestamp - a.timestamp)
    .slice(0, Math.max(0, query.limit ?? DEFAULT_LIMIT))
}
