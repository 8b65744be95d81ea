/*
 * Rebuilds what a page sends as a file search request, and tests the single paths that a page
 * names. The request is put together field by field, so a field that isn't read here never gets
 * through, and a value of the wrong type is left out rather than refused. The path test returns a
 * message instead of throwing, and its caller goes on when there is none.
 */
import { isAbsolute } from 'node:path'
import { FILE_KINDS, type FileDate } from '../../../shared/asks/local-sources/file-ask.ts'
import type { FileFindRequest } from '../../../shared/connectors/file-find.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { asObject, numberOr, oneOf } from '../../../shared/util/json.ts'
import { definedFields, listOf } from '../../../shared/util/present.ts'

const MAX_TERMS = 6
const MAX_TERM_CHARS = 80
const MAX_KINDS = 4
const DATE_FIELDS = ['added', 'used', 'modified'] as const satisfies readonly FileDate[]

/**
 * Other types are dropped before the cut, so they take none of the six places: eight items with
 * two numbers among them still give six terms.
 */
function termsOf(value: unknown): string[] | undefined {
  if (!Array.isArray(value)) return undefined
  const texts = value.filter((term) => typeof term === 'string')
  return texts.slice(0, MAX_TERMS).map((term) => cutCharsSafe(term, MAX_TERM_CHARS))
}

function windowOf(value: unknown): FileFindRequest['window'] {
  const given = asObject(value) ?? {}
  const fromMs = numberOr(given.fromMs, undefined)
  // A window needs its start. With toMs alone, the whole window is left out.
  if (fromMs === undefined) return undefined
  return definedFields({
    fromMs,
    toMs: numberOr(given.toMs, undefined),
    field: oneOf([...DATE_FIELDS, 'any'] as const, given.field),
  }) as FileFindRequest['window']
}

/** Keeps what a page may ask for. It can choose neither the folders nor the time that a search takes. */
export function pageFindRequest(value: unknown): FileFindRequest {
  const given = asObject(value) ?? {}
  // An unknown kind becomes an empty array, which flatMap removes. Repeats stay and count towards
  // the four.
  const kinds = listOf(given.kinds)
    .flatMap((kind) => oneOf(FILE_KINDS, kind) ?? [])
    .slice(0, MAX_KINDS)
  return definedFields({
    nameTerms: termsOf(given.nameTerms),
    textTerms: termsOf(given.textTerms),
    contentTerms: termsOf(given.contentTerms),
    kinds: kinds.length > 0 ? kinds : undefined,
    window: windowOf(given.window),
    sortBy: oneOf(DATE_FIELDS, given.sortBy),
    limit: typeof given.limit === 'number' ? given.limit : undefined,
  }) as FileFindRequest
}

/** Returns why a path from a page can't be used; undefined for a good one. */
export function pathProblem(
  path: unknown,
  isBlocked: (path: string) => boolean,
  isRooted: (path: string) => boolean = isAbsolute,
): string | undefined {
  // These tests come first, so isBlocked gets nothing but a rooted string.
  if (typeof path !== 'string' || path.includes('\0') || !isRooted(path))
    return 'Choose an absolute local file path.'
  return isBlocked(path) ? 'That file is in a folder you blocked in Settings.' : undefined
}
