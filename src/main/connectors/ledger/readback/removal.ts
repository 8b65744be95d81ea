/*
 * Decides from a read's reply whether an item that a write removed is gone, still there or
 * unclear. removalVerdict narrows the reply to what concerns the item, then lets the item's own
 * JSON records decide through goneInObject. Without such a record it falls back to error JSON, and
 * after that to patterns over the plain text.
 */
import { asObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { wordSet } from '../../../../shared/util/words.ts'
import { jsonSpan } from '../intent/id-tokens.ts'
import type { WriteIntent } from '../intent/write-intent.ts'
import type { ReadEvidence } from './relate-read.ts'
import { ownersOf } from './shown-ids.ts'

const MAX_ERROR_CHARS = 2000

const GONE_FLAG = wordSet(
  'archived is_archived isArchived deleted is_deleted isDeleted trashed in_trash inTrash removed is_removed isRemoved',
)
const GONE_AT = wordSet(
  `archivedAt archived_at deletedAt deleted_at trashedAt trashed_at removedAt removed_at trashedTime dateDeleted
  date_deleted`,
)
const GONE = 'archived|deleted|trashed|in trash|removed'
const GONE_STATUS = new RegExp(`^(?:${GONE})$`, 'i')
/**
 * Matches at the start of a line and allows Markdown marks around the label, so "**Status:**
 * Archived" counts.
 */
const GONE_STATUS_LINE = new RegExp(`^[\\s*_-]*(?:status|state)[*_]*\\s*[:=][\\s*_]*(?:${GONE})\\b`, 'im')
const GONE_MARK = new RegExp(`[([]\\s*(?:${GONE})\\s*[)\\]]`, 'i')
const NOT_FOUND_TEXT =
  /\bnot[\s_-]?found\b|\bno such\b|\bdoes(?: not|n['’]t) exist\b|\b404\b|\bcould(?: not|n['’]t) (?:be )?f(?:ind|ound)\b/i
/**
 * Tied to the start of the whole reply, with few words allowed before the verb: "Error: the task
 * was deleted" matches, but the same words deep inside an item's text do not.
 */
const GONE_REPLY = [
  /^\W*(?:error:?\s*)?(?:(?:the|this|that|no)\s+)?(?:[\w-]+\s+){0,4}(?:was |is |could )?not (?:be )?found\b/i,
  /^\W*(?:error:?\s*)?(?:the|this|that)\s+(?:[\w-]+\s+){1,4}(?:does not|doesn['’]t|no longer) exists?\b/i,
  /^\W*(?:error:?\s*)?(?:the|this|that)\s+(?:[\w-]+\s+){1,4}(?:has been|was|is) (?:archived|deleted|trashed|removed)\b/i,
  /^\W*(?:error:?\s*)?(?:no such|could(?: not|n['’]t) find)\b/i,
]

export type Removal = 'gone' | 'there' | 'unclear'

/** What a record says of its own removal. */
export function goneInObject(object: JsonObject): Exclude<Removal, 'unclear'> {
  const isGone = Object.entries(object).some(([key, value]) => {
    if (GONE_FLAG.has(key) && value === true) return true
    if (GONE_AT.has(key) && textOr(value, '').trim()) return true
    if (!/^(?:status|state)$/i.test(key)) return false
    const { name, type } = asObject(value) ?? {}
    return GONE_STATUS.test(textOr(value, textOr(name, textOr(type, ''))).trim())
  })
  return isGone ? 'gone' : 'there'
}

export function notFoundJson(json: unknown): boolean {
  const object = asObject(json)
  if (!object) return false
  // A string code marks an error only without an id beside it, since an ordinary record may have a
  // code too. {"code":"not_found"} passes both tests.
  const isError =
    object.object === 'error' ||
    'error' in object ||
    'errors' in object ||
    (typeof object.code === 'string' && !('id' in object))
  return isError && NOT_FOUND_TEXT.test(JSON.stringify(object).slice(0, MAX_ERROR_CHARS))
}

/** Whether a read shows that a removed item is gone. */
export function removalVerdict(
  intent: WriteIntent,
  { targeted, lines }: ReadEvidence,
  body: string,
): Removal {
  const scope = targeted ? body : lines || body
  if (!scope.trim()) return 'unclear'
  // The lines of several records are no JSON together.
  const spans = targeted ? [jsonSpan(scope)] : scope.split('\n').map(jsonSpan)
  const found = spans.filter((span) => span !== undefined)
  const owners = found.flatMap(({ json }) => ownersOf(intent, json))
  // A record of the item outranks any wording, and one that says it is gone outweighs others that
  // do not.
  if (owners.length > 0) return owners.some((owner) => goneInObject(owner) === 'gone') ? 'gone' : 'there'
  if (targeted && found.some(({ json }) => notFoundJson(json))) return 'gone'
  // Pure JSON without the item's record proves nothing, so the text patterns must not run on it.
  if (found.length > 0 && found.every(({ rest }) => !rest.trim())) return 'unclear'
  if (targeted && GONE_REPLY.some((pattern) => pattern.test(scope))) return 'gone'
  if (GONE_STATUS_LINE.test(scope)) return 'gone'
  // In a read not aimed at the item, a mark such as "(archived)" may belong to something else on
  // the line.
  return !targeted && GONE_MARK.test(scope) ? 'unclear' : 'there'
}
