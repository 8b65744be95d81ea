import { type MemoryItem, TASK_KINDS } from '../../../../shared/memory/item.ts'
import {
  type MemoryQuery,
  type RetrievedMemory,
  retrieveMemoryRecords,
} from '../../../../shared/memory/retrieval.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { compileProfile, EMPTY_PROFILE, type ProfileSources } from '../profile/profile.ts'
import { nameFactLines } from '../user-name/name-rows.ts'
import { memoryBlock, recentBlock } from './blocks.ts'
import { classifyAsk } from './lanes.ts'
import type { ProjectHint } from './project-keys.ts'
import {
  type RecallContext,
  type RecallHit,
  type RecentOptions,
  recallRecords,
  recentHits,
} from './recall.ts'

const BLOCK_CAP = 1200
const WANTS_EVIDENCE_RE = phrase`\b(?:latest|current(?:ly)?|right now|today|status|history|commits?|verify|check)\b`

/** What recall takes from the user model and from the user's projects. */
export interface RecallSources extends ProfileSources {
  /** The known project that the place belongs to. */
  resolveProjectName(hint: ProjectHint): string | null
}

interface RecallDeps {
  sources: RecallSources
  memoryEnabled(): boolean
  readMemory(): readonly MemoryItem[]
  noteMemoryUse(ids: readonly string[]): void
  deviceId(): string
}

interface BlockOptions {
  limit?: number
  cap?: number
  /** Names the caller in the log. */
  tag?: string
  /** "silent" returns "" in place of the empty profile. */
  whenEmpty?: 'silent'
}

/** An earlier reply is no evidence of how things are now. */
const evidenceSafeHits = (hits: RecallHit[], ask: string) =>
  WANTS_EVIDENCE_RE.test(ask) ? hits.filter(({ item }) => !TASK_KINDS.includes(item.kind)) : hits

/** Picks what memory knows about an ask and writes it as the text that prompts carry. */
export function createRecall({ sources, memoryEnabled, readMemory, noteMemoryUse, deviceId }: RecallDeps) {
  /** Marks the results as used. */
  function recall(context: RecallContext, limit?: number, query: MemoryQuery = {}): RetrievedMemory[] {
    const hits = recallRecords(readMemory(), context, { deviceId: deviceId(), ...query, limit })
    noteMemoryUse(hits.map(({ item }) => item.id))
    return hits
  }

  /** The modes "records" and "project" skip recall's choice. "project" also returns conflicting items. */
  function retrieveMemory(
    context: RecallContext,
    { mode, ...query }: MemoryQuery & { mode?: 'records' | 'project' } = {},
  ): RetrievedMemory[] {
    if (!mode) return recall(context, query.limit, query)
    return retrieveMemoryRecords(readMemory(), {
      deviceId: deviceId(),
      includeConflicts: mode === 'project',
      ...query,
      ...(mode === 'project' && { scope: 'project' }),
      project: context.project,
      projectId: context.projectId,
    })
  }

  const recent = (options: RecentOptions = {}) =>
    recentHits(readMemory(), { ...options, deviceId: deviceId() })

  function memoryProfile({ cap }: { cap?: number } = {}): string {
    if (!memoryEnabled()) return EMPTY_PROFILE
    const query = { includeSuperseded: true, includeStale: true, limit: Number.POSITIVE_INFINITY }
    const items = retrieveMemory({ ask: '' }, { mode: 'records', ...query }).map(({ item }) => item)
    return compileProfile(items, sources, cap)
  }

  const withUserName = (block: string): string =>
    [...nameFactLines(readMemory(), deviceId()), block].filter(Boolean).join('\n')

  function blockFor(context: RecallContext, { limit, cap, tag, whenEmpty }: BlockOptions): string {
    const { ask, url, app, threadId } = context
    const log = (what: string) => console.log(`[jarn-memory] ${what}${tag ? ` for ${tag}` : ''}`)
    const lane = classifyAsk(ask)
    if (lane === 'recent') {
      const hits = recent({ limit, threadId })
      log(`recent ask → ${hits.length} completed ask(s), newest first`)
      return recentBlock(hits, { cap, threadId })
    }
    if (lane === 'broad') {
      const profile = memoryProfile({ cap })
      log(`broad ask → profile, ${profile.length} chars`)
      return profile === EMPTY_PROFILE && whenEmpty === 'silent' ? '' : profile
    }
    const openProject = context.project ? undefined : sources.resolveProjectName({ url, app })
    const hits = evidenceSafeHits(recall({ ...context, openProject: openProject ?? undefined }, limit), ask)
    const block = memoryBlock(hits, cap ?? BLOCK_CAP)
    if (block) log(`recalled ${hits.length} item(s)`)
    return withUserName(block)
  }

  return {
    recall,
    retrieveMemory,
    recent,
    memoryProfile,
    withUserName,
    /** The memory text for an ask's prompt. An ask goes on without it, so this never throws. */
    memoryForAsk(context: RecallContext, options: BlockOptions = {}): string {
      try {
        return blockFor(context, options)
      } catch {
        return ''
      }
    },
  }
}
