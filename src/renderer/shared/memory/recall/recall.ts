/*
 * Chooses which stored memories fit an ask and in what order. `recallRecords` fetches every
 * candidate, drops those of other projects, scores the rest by recency, place, shared words and
 * salience, and then cuts the list by relevance and limit. `recentHits` ignores the words of the
 * ask and orders finished asks by thread and time. Both fetch without a limit, because an early
 * cut would follow the retrieval's order and could lose the best match.
 */
import { stripUrl } from '../../../../shared/asks/strip-url.ts'
import { isRecallable, type MemoryItem, type MemoryKind } from '../../../../shared/memory/item.ts'
import { keywordsOf, rootOf } from '../../../../shared/memory/keywords.ts'
import { namesProject, type ProjectNames, sameMemoryProject } from '../../../../shared/memory/project.ts'
import {
  type MemoryQuery,
  type RetrievedMemory,
  retrieveMemoryRecords,
} from '../../../../shared/memory/retrieval.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { askedForm, classifyAsk } from './lanes.ts'

const DAY_MS = 86_400_000
const DEFAULT_LIMIT = 6
const RECALL_FLOOR = 0.05
const RELATIVE_RATIO = 0.3
const RETRY_RE = phrase`\b(?:again|retry|redo|one more time|still (?:not|broken|failing|doesn't))\b`
const RECENT_KINDS: readonly MemoryKind[] = ['outcome', 'failure', 'episode', 'artifact']
/**
 * The days after which the recency part has fallen to about 37%. A failure last used a week ago is
 * at that point, while a fact of the same age still has about 96%.
 */
const RECENCY_DAYS: Partial<Record<MemoryKind, number>> = {
  fact: 180,
  preference: 365,
  artifact: 30,
  failure: 7,
}
const DEFAULT_RECENCY_DAYS = 3

export interface RecallContext extends ProjectNames {
  ask: string
  app?: string
  url?: string
  /** The project that the user is working in. What is known of it ranks first, and nothing is left out for it. */
  openProject?: string
  threadId?: string
}

export interface RecallHit {
  item: MemoryItem
  score: number
}

export const isFailure = ({ kind, outcome }: MemoryItem): boolean => kind === 'failure' || outcome === 'fail'

/** Returns the function that scores an item for the ask. It returns null for one that has nothing to do with it. */
function scorerFor(context: RecallContext, now: number) {
  const terms = new Set(keywordsOf(context.ask).map(rootOf))
  // A project named in the context wins over the open one. The open project affects only the
  // score, never what is left out.
  const near = namesProject(context) ? context : { project: context.openProject }
  // Words from the project's own name say little within that project. An item that shares only
  // "shop" with an ask in the project Shop does not count as worded.
  const projectTerms = keywordsOf(near.project ?? '')
  const isRetry = RETRY_RE.test(context.ask)
  const host = stripUrl(context.url ?? '')
    .replace(/^[^/]*\/\//, '')
    .split('/')[0]

  function entityMatch({ entities }: MemoryItem): number {
    // The strongest match decides and the parts do not add up: project 1, site 0.8, app 0.5.
    if (namesProject(near) && sameMemoryProject(near, entities)) return 1
    if (host && entities.url?.includes(host)) return 0.8
    return context.app && context.app === entities.app ? 0.5 : 0
  }

  return (item: MemoryItem): { score: number; worded: boolean } | null => {
    const shared = item.keywords.filter((word) => terms.has(rootOf(word)))
    const entity = entityMatch(item)
    // A pinned item is scored even when nothing matches.
    if (shared.length === 0 && entity === 0 && !item.pinned) return null
    // Sharing one word with a three-word ask gives 1/3. The divisor stops at 6, so a long ask does
    // not make each match worthless.
    const lexical = shared.length === 0 ? 0 : shared.length / Math.min(terms.size, 6)
    // Measured from the last use, so a recalled item stays fresh. A time in the future counts as
    // now.
    const recency = Math.exp(
      -Math.max(0, now - item.lastUsedAt) / ((RECENCY_DAYS[item.kind] ?? DEFAULT_RECENCY_DAYS) * DAY_MS),
    )
    // The boosts multiply: a pinned failure on a retry gets 1.5 × 1.4 = 2.1.
    const boost = (item.pinned ? 1.5 : 1) * (isRetry && isFailure(item) ? 1.4 : 1)
    return {
      score: boost * (0.3 * recency + 0.3 * entity + 0.25 * lexical + 0.15 * item.salience),
      worded: shared.some((word) => !projectTerms.includes(word)),
    }
  }
}

/** Once a hit shares a word with the ask, those that match only by place fall away, unless they are pinned. */
function selectByRelevance<Hit extends RecallHit & { worded: boolean }>(hits: Hit[], limit: number): Hit[] {
  const pool = hits.some(({ worded }) => worded)
    ? hits.filter(({ worded, item }) => worded || item.pinned)
    : hits
  pool.sort((a, b) => b.score - a.score)
  // With a best score of 0.6 the bar is 0.18. With 0.1 the ratio would give 0.03, so the floor of
  // 0.05 holds. An empty pool also gets the floor.
  const least = Math.max(RECALL_FLOOR, (pool[0]?.score ?? 0) * RELATIVE_RATIO)
  return pool.filter(({ score }) => score >= least).slice(0, Math.max(0, limit))
}

/** The records that fit the ask, best first, each with recall's score. The limit applies after the scoring. */
export function recallRecords(
  items: readonly MemoryItem[],
  context: RecallContext,
  query: MemoryQuery,
): RetrievedMemory[] {
  const { project, projectId } = context
  // The caller's query can override the project and scope, but not the last two fields, which
  // follow the spread.
  const candidates = retrieveMemoryRecords(items, {
    project,
    projectId,
    scope: namesProject(context) ? 'project-or-global' : 'all',
    ...query,
    includeConflicts: query.includeSuperseded,
    limit: Number.POSITIVE_INFINITY,
  })
  const scoreOf = scorerFor(context, Date.now())
  // Items that name no project are never excluded here, and an ask without a project excludes
  // nothing.
  const isOtherProject = ({ entities }: MemoryItem) =>
    namesProject(context) && namesProject(entities) && !sameMemoryProject(context, entities)
  const hits = candidates.flatMap((record) => {
    const scored = isRecallable(record.item) && !isOtherProject(record.item) && scoreOf(record.item)
    return scored ? { record, item: record.item, ...scored } : []
  })
  // Recall's score replaces the one that the retrieval gave.
  return selectByRelevance(hits, query.limit ?? DEFAULT_LIMIT).map(({ record, score }) => ({
    ...record,
    score,
  }))
}

export interface RecentOptions extends Pick<MemoryQuery, 'limit' | 'kinds' | 'deviceId'> {
  /** This work session's asks come first. */
  threadId?: string
}

/** The latest finished asks, without those that only asked about memory. */
export function recentHits(
  items: readonly MemoryItem[],
  { limit = DEFAULT_LIMIT, kinds, threadId, deviceId }: RecentOptions,
): RecallHit[] {
  // 1 or 0 for sorting. Without a thread id every item gets 0, and time alone decides.
  const inThread = (item: MemoryItem) => Number(Boolean(threadId) && item.threadId === threadId)
  const query = {
    kinds: kinds?.length ? kinds : RECENT_KINDS,
    includeStale: true,
    deviceId,
    limit: Number.POSITIVE_INFINITY,
  }
  // Only prompts classed as "pinpoint" stay, so asks such as "what did you just do" do not answer
  // themselves. At least one item is kept even for a limit of 0. The score only reflects the
  // position: three hits get 1, 2/3 and 1/3.
  return retrieveMemoryRecords(items, query)
    .map(({ item }) => item)
    .filter(({ text }) => classifyAsk(askedForm(text)?.prompt ?? '') === 'pinpoint')
    .sort((a, b) => inThread(b) - inThread(a) || b.createdAt - a.createdAt)
    .slice(0, Math.max(1, limit))
    .map((item, at, all) => ({ item, score: 1 - at / all.length }))
}
