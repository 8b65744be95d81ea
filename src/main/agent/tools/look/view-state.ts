import { looksLikeSecret } from '../../../../shared/safety/secret-shape.ts'

const FILTER_COUNT_RE =
  /\b(\d{1,2}) (?:active filters?|filters? (?:active|applied))\b|\bfilters? ?\((\d{1,2})\)|\bfilters?: ?(\d{1,2})\b/i
/** A button such as "Clear filters" may always be there. */
const FILTER_SET_RE = /\b(filtered by [^\n]{1,40})/i
const RANGE_RE =
  /\b((?:last|past|previous) (?:\d{1,3} )?(?:hours?|days?|weeks?|months?|years?)|this (?:week|month|quarter|year)|year to date)\b/i
const EMPTY_RE =
  /\b(no (?:results|matches|data|items|records|events|messages|issues)(?: found)?|nothing (?:found|to show))\b/i
/** A notice on an empty list may be long, but "No data is sold" is none. */
const EMPTY_NOTICE_RE = /^no \w+ (?:found|match|for)\b|^nothing (?:found|to show)\b/i
/** Another longer line is the content's own text, which may speak of filters and results too. */
const LABEL_MAX = 80
const TRACKING_KEY = /^(?:utm_|_ga|_gl|mc_)|^(?:gclid|fbclid|msclkid|igshid|ref|ref_src|si)$/i
const CREDENTIAL_KEY = /token|secret|passw|auth|session|signature|^(?:code|key|api_?key|sig|state)$/i

function filterCue(text: string): string | undefined {
  const count = Number(FILTER_COUNT_RE.exec(text)?.slice(1).find(Boolean) ?? 0)
  if (count > 0) return `${count} ${count === 1 ? 'filter' : 'filters'} active`
  const set = FILTER_SET_RE.exec(text)?.[1]
  return set && `a filter is set ("${set.trim()}" shows)`
}

function queryCue(url: string): string | undefined {
  const entries = [...(URL.parse(url)?.searchParams ?? [])]
    .filter(
      ([key, value]) =>
        value && !TRACKING_KEY.test(key) && !CREDENTIAL_KEY.test(key) && !looksLikeSecret(value),
    )
    .slice(0, 4)
    .map(([key, value]) => `${key}=${value.slice(0, 40)}`)
  return entries.length > 0 ? `the URL carries ${entries.join('&')}`.slice(0, 160) : undefined
}

/** Signs that the view shows only a part of the data. A date range alone is none. */
export function viewStateOf(text: string, url = ''): string[] {
  const labels = text
    .split('\n')
    .filter((line) => line.length <= LABEL_MAX || EMPTY_NOTICE_RE.test(line))
    .join('\n')
  const cues = [filterCue(labels), queryCue(url)].filter((cue) => cue !== undefined)
  const [range, empty] = [RANGE_RE.exec(labels)?.[1], EMPTY_RE.exec(labels)?.[1]]
  if (range && (cues.length > 0 || empty)) cues.push(`range ${range}`)
  if (empty) cues.push(`an empty state ("${empty}")`)
  return cues
}

export function viewStateNote(text: string, url?: string): string {
  const cues = viewStateOf(text, url)
  if (cues.length === 0) return ''
  return (
    `(view state: ${cues.join('; ')}. What this view shows holds for that state only: before answering, clear a ` +
    "filter or search the ask did not ask for or set the range it names (or open the view's clean URL) and read " +
    'again, or name the state in the answer. A zero, an empty state or a single row here is unverified.)'
  )
}
