/*
 * Builds a well-formed memory item from a value of unknown shape, or gives null when it cannot.
 * The main function checks the id and the text first, then names each field of the result itself,
 * so properties it does not know are dropped. Small helpers cut strings and turn odd numbers into
 * usable ones. Two kinds get more: a script keeps its script fields, and a vocab record must yield
 * a valid pair or the whole item is refused.
 */
import { stripUrl } from '../asks/strip-url.ts'
import { clamp } from '../util/clamp.ts'
import { cutValue, trimmedText } from '../util/cut-text.ts'
import { asObject, type JsonObject, numberOr } from '../util/json.ts'
import { oneLine } from '../util/one-line.ts'
import { listOf, presentFields } from '../util/present.ts'
import {
  MEMORY_KINDS,
  MEMORY_SOURCES,
  type MemoryEntities,
  type MemoryItem,
  type ScriptFields,
  type VocabPair,
} from './item.ts'
import { KEYWORDS_MAX, keywordsOf } from './keywords.ts'
import { looksSecret } from './looks-secret.ts'
import { speakableText } from './speakable-text.ts'

const TEXT_MAX = 400
const VOCAB_SIDE_MAX = 60
const MEANT_WORDS_MAX = 5
/**
 * The newest entries count here: the list is cut from its end, so of ten entries the first two go.
 * Script parameters are cut the other way and keep their first 24.
 */
const VERIFIED_ON_MAX = 8
const EMAIL_RE = /\S@\S+\.\S/

const count = (value: unknown) => Math.max(0, Math.round(numberOr(value, 0)))
const time = (value: unknown) => numberOr(value, undefined)
/**
 * Entries that come out empty are dropped before callers apply their limit on the list, so blanks
 * take up no places.
 */
const texts = (value: unknown, max: number) =>
  listOf(value)
    .map((each) => cutValue(each, max))
    .filter(Boolean)

function cleanEntities(value: unknown): MemoryEntities {
  const { app, url, project, projectId, file, tool } = asObject(value) ?? {}
  return presentFields({
    app: cutValue(app, 60),
    url: typeof url === 'string' && stripUrl(url),
    project: cutValue(project, 120),
    projectId: cutValue(projectId, 600),
    file: cutValue(file, 160),
    tool: cutValue(tool, 60),
  })
}

/** Null when the pair is too short or too long to be a correction, or holds something private. */
function vocabPairOf(record: { heard?: unknown; meant?: unknown; scope?: unknown }): VocabPair | null {
  // A value that is not a string becomes empty and then fails the length check below.
  const side = (value: unknown) => (typeof value === 'string' ? oneLine(value, VOCAB_SIDE_MAX).trimEnd() : '')
  const [heard, meant] = [side(record.heard), side(record.meant)]
  if (heard.length < 3 || meant.length < 2 || meant.split(' ').length > MEANT_WORDS_MAX) return null
  // A pair that differs only in capitals, such as "github" and "GitHub", is refused.
  if (heard.toLowerCase() === meant.toLowerCase()) return null
  // One private side is enough to refuse the pair.
  if ([heard, meant].some((text) => looksSecret(text) || EMAIL_RE.test(text))) return null
  return { heard, meant, ...presentFields({ scope: cutValue(record.scope, 600) }) }
}

function sanitizeScriptFields(raw: JsonObject): ScriptFields {
  if (raw.kind !== 'script') return {}
  return {
    ...presentFields({
      name: cutValue(raw.name, 120),
      app: cutValue(raw.app, 60),
      bundleId: cutValue(raw.bundleId, 160),
      appVersion: cutValue(raw.appVersion, 40),
    }),
    params: texts(raw.params, 40).slice(0, 24),
    ...presentFields({ hash: cutValue(raw.hash, 40) }),
    successCount: count(raw.successCount),
    ...presentFields({ lastVerifiedAt: time(raw.lastVerifiedAt), blobRef: cutValue(raw.blobRef, 80) }),
    verifiedOn: texts(raw.verifiedOn, 120).slice(-VERIFIED_ON_MAX),
  }
}

/** A new, well-formed item, or null. Sanitising the result again changes nothing. */
export function sanitize(value: unknown): MemoryItem | null {
  const raw = asObject(value)
  if (!raw || typeof raw.id !== 'string' || !raw.id || typeof raw.text !== 'string') return null
  const text = trimmedText(speakableText(raw.text), TEXT_MAX)
  // An empty object stands for "no pair needed": it passes the check below and adds nothing when
  // spread. Only a vocab record can give null here.
  const pair = raw.kind === 'vocab' ? vocabPairOf(raw) : {}
  if (!text || !pair) return null
  // The fallback time becomes part of the result, so a second pass keeps it.
  const createdAt = numberOr(raw.createdAt, Date.now())
  return {
    id: raw.id,
    kind: MEMORY_KINDS.find((kind) => kind === raw.kind) ?? 'outcome',
    text,
    entities: cleanEntities(raw.entities),
    keywords: Array.isArray(raw.keywords)
      ? raw.keywords.filter((word) => typeof word === 'string').slice(0, KEYWORDS_MAX)
      : keywordsOf(text),
    createdAt,
    lastUsedAt: numberOr(raw.lastUsedAt, createdAt),
    useCount: count(raw.useCount),
    outcome: raw.outcome === 'ok' || raw.outcome === 'fail' ? raw.outcome : 'unknown',
    salience: clamp(numberOr(raw.salience, 0.3), 0, 1),
    pinned: raw.pinned === true,
    source: MEMORY_SOURCES.find((source) => source === raw.source) ?? 'task',
    threadId: cutValue(raw.threadId, 80),
    ...presentFields({
      validFrom: time(raw.validFrom),
      validTo: time(raw.validTo),
      supersededBy: cutValue(raw.supersededBy, 40),
      staleAt: time(raw.staleAt),
      claimKey: cutValue(raw.claimKey, 160),
      sourceLabel: cutValue(raw.sourceLabel, 160),
      deviceId: cutValue(raw.deviceId, 80),
    }),
    ...sanitizeScriptFields(raw),
    ...pair,
  }
}

/**
 * The 12 characters are eleven random hex digits and one hyphen, which makes 16 with the prefix,
 * well within the 40 kept for supersededBy.
 */
export const newMemoryId = (): string => `mem-${crypto.randomUUID().slice(0, 12)}`
