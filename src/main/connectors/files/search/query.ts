import type { FileFindRequest } from '../../../../shared/connectors/file-find.ts'
import { CODE_CONTENT_TYPES, KIND_TYPES } from './kinds.ts'
import { spotlightTerms } from './terms.ts'

const RECENT_MS = 7 * 24 * 3_600_000
const USED = 'kMDItemLastUsedDate'
const CHANGED = 'kMDItemFSContentChangeDate'
const ADDED = 'kMDItemDateAdded'
const DATE_ATTRIBUTES = {
  added: [ADDED],
  used: [USED, CHANGED],
  modified: [CHANGED],
  any: [USED, CHANGED, ADDED],
}

const anyOf = (tests: string[]) => (tests.length === 1 ? tests[0]! : `(${tests.join(' || ')})`)
const time = (ms: number) => `$time.iso(${new Date(ms).toISOString()})`
const nameHas = (term: string) => `kMDItemFSName == "*${term}*"cd`
const textHas = (term: string) => `kMDItemTextContent == "${term}*"cdw`

function windowTests({ fromMs, toMs, field = 'any' }: NonNullable<FileFindRequest['window']>): string[] {
  if (!Number.isFinite(fromMs)) return []
  const tests = DATE_ATTRIBUTES[field].map((attribute) => {
    const since = `${attribute} >= ${time(fromMs)}`
    return Number.isFinite(toMs) ? `(${since} && ${attribute} < ${time(toMs!)})` : since
  })
  return [anyOf(tests)]
}

/** Writes a request as a Spotlight query. Without any condition it finds the files of the last week. */
export function buildFileQuery(request: FileFindRequest): string {
  const { kinds = [], window, nowMs = Date.now() } = request
  const textTerms = spotlightTerms(request.textTerms)
  const contentTerms = spotlightTerms(request.contentTerms)
  const types = [...new Set(kinds.flatMap((kind) => KIND_TYPES[kind]))]
  const asked = [
    ...spotlightTerms(request.nameTerms).map(nameHas),
    ...textTerms.map((term) => `(${nameHas(term)} || ${textHas(term)})`),
    ...contentTerms.map(textHas),
    ...(types.length > 0
      ? [`(${types.map((type) => `kMDItemContentTypeTree == "${type}"`).join(' || ')})`]
      : []),
    ...(window ? windowTests(window) : []),
  ]
  const searchesText = textTerms.length + contentTerms.length > 0
  return [
    ...(asked.length > 0 ? asked : [`${USED} >= ${time(nowMs - RECENT_MS)}`]),
    ...(kinds.includes('folder') ? [] : ['kMDItemContentType != "public.folder"']),
    ...(searchesText && !kinds.includes('text')
      ? CODE_CONTENT_TYPES.map((type) => `kMDItemContentTypeTree != "${type}"`)
      : []),
  ].join(' && ')
}
