import { asObject } from '../util/json.ts'

export const MEMORY_KINDS = [
  'fact',
  'preference',
  'artifact',
  'episode',
  'outcome',
  'failure',
  'vocab',
  'script',
] as const
export type MemoryKind = (typeof MEMORY_KINDS)[number]

/** The system while working, speech, a reading of the user's machine, or the user's own words. */
export const MEMORY_SOURCES = ['task', 'voice', 'observation', 'explicit'] as const
export type MemorySource = (typeof MEMORY_SOURCES)[number]

/** The kinds that record an earlier ask. */
export const TASK_KINDS: readonly MemoryKind[] = ['outcome', 'failure', 'episode']

/** The longest fact that the agent loop may save. */
export const MEMORY_FACT_MAX = 240

/** What a memory is about. */
export interface MemoryEntities {
  app?: string
  url?: string
  project?: string
  /** The id of `canonicalProject`. */
  projectId?: string
  file?: string
  tool?: string
}

export interface ScriptFields {
  name?: string
  app?: string
  bundleId?: string
  appVersion?: string
  params?: string[]
  hash?: string
  successCount?: number
  lastVerifiedAt?: number
  blobRef?: string
  /** One token for each install and app version that ran the script, oldest first. */
  verifiedOn?: string[]
}

/** A speech correction. */
export interface VocabPair {
  heard: string
  meant: string
  scope?: string
}

/** One saved memory. Times are in milliseconds since the epoch. An optional field is absent, never null. */
export interface MemoryItem extends ScriptFields, Partial<VocabPair> {
  /** The same on every device. A forgotten id never returns. */
  id: string
  kind: MemoryKind
  text: string
  entities: MemoryEntities
  keywords: string[]
  createdAt: number
  lastUsedAt: number
  useCount: number
  outcome: 'ok' | 'fail' | 'unknown'
  /** From 0 to 1. */
  salience: number
  pinned: boolean
  source: MemorySource
  /** The work session that it came from, or "". */
  threadId: string
  validFrom?: number
  /** When it stopped being true. */
  validTo?: number
  supersededBy?: string
  /** After this time it is still current, but needs a recheck. */
  staleAt?: number
  /** A newer item with the same claim replaces this one. */
  claimKey?: string
  /** Tells the user where it came from. */
  sourceLabel?: string
  /** The install that a machine-local fact belongs to. */
  deviceId?: string
}

/** What a page hands to `remember`. A "vocab" draft has `heard` and `meant`, and an empty text. */
export interface MemoryDraft
  extends Pick<MemoryItem, 'kind' | 'text' | 'source' | 'sourceLabel' | 'claimKey' | 'deviceId'>,
    Partial<Pick<MemoryItem, 'entities' | 'pinned' | 'threadId' | 'outcome' | 'salience'>>,
    Partial<VocabPair> {
  /** The id that the new item takes. */
  stableId?: string
  /** Null means never stale. When absent, the draft's source and wording decide. */
  staleAt?: number | null
  /** An item that the new one replaces. */
  supersedesId?: string
}

export const isCurrent = (item: Pick<MemoryItem, 'validTo'>, at = Date.now()): boolean =>
  item.validTo === undefined || item.validTo > at

export const isFresh = (item: Pick<MemoryItem, 'staleAt'>, at = Date.now()): boolean =>
  item.staleAt === undefined || item.staleAt > at

/** Whether the item states something about the user or their world. */
export const isStatement = ({ kind }: Pick<MemoryItem, 'kind'>): boolean =>
  kind === 'fact' || kind === 'preference'

/** Scripts and speech corrections have their own readers and never reach a prompt as memories. */
export const isRecallable = ({ kind }: Pick<MemoryItem, 'kind'>): boolean =>
  kind !== 'script' && kind !== 'vocab'

/** Keeps the elements that have the fields that retrieval reads. */
export function asMemoryRecords(list: readonly unknown[]): MemoryItem[] {
  return list.filter((element): element is MemoryItem => {
    const { id, kind, text, createdAt, entities, source } = asObject(element) ?? {}
    return (
      typeof id === 'string' &&
      typeof kind === 'string' &&
      typeof text === 'string' &&
      Number.isFinite(createdAt) &&
      asObject(entities) !== null &&
      MEMORY_SOURCES.includes(source as MemorySource)
    )
  })
}
