/*
 * Writes a find request as one Spotlight query string. Terms pass through spotlightTerms before
 * they are put between quotation marks, and those that end up empty add no test. The tests are
 * joined with "&&", so a file must meet each one, while alternatives stay inside the parentheses
 * of a single test.
 */
import type { FileDate } from '../../../../shared/asks/local-sources/file-ask.ts'
import type { FileFindRequest } from '../../../../shared/connectors/file-find.ts'
import { CODE_CONTENT_TYPES, KIND_TYPES } from './kinds.ts'
import { screenshotWords, spotlightTerms } from './terms.ts'

const RECENT_MS = 7 * 24 * 3_600_000
const USED = 'kMDItemLastUsedDate'
const CHANGED = 'kMDItemFSContentChangeDate'
const ADDED = 'kMDItemDateAdded'
/** The attribute that holds each date of a file. */
export const DATE_ATTRIBUTE: Readonly<Record<FileDate, string>> = {
  added: ADDED,
  used: USED,
  modified: CHANGED,
}
const DATE_ATTRIBUTES = {
  added: [ADDED],
  used: [USED, CHANGED],
  modified: [CHANGED],
  any: [USED, CHANGED, ADDED],
}

/**
 * The parentheses hold the alternatives together once the tests are joined with "&&". The list
 * must not be empty.
 */
const anyOf = (tests: string[]) => (tests.length === 1 ? tests[0]! : `(${tests.join(' || ')})`)
const time = (ms: number) => `$time.iso(${new Date(ms).toISOString()})`
const nameHas = (term: string) => `kMDItemFSName == "*${term}*"cd`
/**
 * The "*" stands only at the end, so "inv" finds "invoice" but not the middle of a word. Case and
 * accents don't count.
 */
const textHas = (term: string) => `kMDItemTextContent == "${term}*"cdw`
const isScreenshot = (term: string) => `(${nameHas(term)} || kMDItemIsScreenCapture == 1)`

function windowTests({ fromMs, toMs, field = 'any' }: NonNullable<FileFindRequest['window']>): string[] {
  if (!Number.isFinite(fromMs)) return []
  // One attribute must meet both ends by itself: a file used before the window and changed after
  // it doesn't match. The end is exclusive, so a date of exactly toMs falls outside.
  const tests = DATE_ATTRIBUTES[field].map((attribute) => {
    const since = `${attribute} >= ${time(fromMs)}`
    return Number.isFinite(toMs) ? `(${since} && ${attribute} < ${time(toMs!)})` : since
  })
  return [anyOf(tests)]
}

/** Without a condition, a single folder is searched whole, and everything else for the files of the last week. */
function withoutCondition({ scopes, sortBy, nowMs = Date.now() }: FileFindRequest): string {
  if (scopes?.length === 1) return 'kMDItemFSName == "*"'
  return `${sortBy === 'added' ? ADDED : USED} >= ${time(nowMs - RECENT_MS)}`
}

/** Writes a request as a Spotlight query. */
export function buildFileQuery(request: FileFindRequest): string {
  const { kinds = [], window } = request
  const meansScreenshot = screenshotWords(request)
  const textTerms = spotlightTerms(request.textTerms)
  const contentTerms = spotlightTerms(request.contentTerms)
  // Kinds can share a type: "pdf" and "doc" both list "com.adobe.pdf", which is then asked for
  // once.
  const types = [...new Set(kinds.flatMap((kind) => KIND_TYPES[kind]))]
  const asked = [
    ...spotlightTerms(request.nameTerms).map((term) =>
      meansScreenshot(term) ? isScreenshot(term) : nameHas(term),
    ),
    ...textTerms.map((term) =>
      meansScreenshot(term) ? isScreenshot(term) : `(${nameHas(term)} || ${textHas(term)})`,
    ),
    ...contentTerms.map(textHas),
    ...(types.length > 0
      ? [`(${types.map((type) => `kMDItemContentTypeTree == "${type}"`).join(' || ')})`]
      : []),
    ...(window ? windowTests(window) : []),
  ]
  // Counts the cleaned terms, so a text term made of nothing but quotation marks doesn't shut code
  // out.
  const searchesText = textTerms.length + contentTerms.length > 0
  return [
    ...(asked.length > 0 ? asked : [withoutCondition(request)]),
    ...(kinds.includes('folder') ? [] : ['kMDItemContentType != "public.folder"']),
    ...(searchesText && !kinds.includes('text')
      ? CODE_CONTENT_TYPES.map((type) => `kMDItemContentTypeTree != "${type}"`)
      : []),
  ].join(' && ')
}
