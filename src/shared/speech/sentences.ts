import { oneLine } from '../util/one-line.ts'

/** These may also end a sentence, so the next word decides. */
const SOFT_ABBREVIATIONS = new Set(
  `etc inc ltd co corp no approx est ext min max sec hr hrs ft oz lb lbs fig vol ver a.m p.m jr sr ave rd blvd
  nr str usw aprox
  jan feb mar apr jun jul aug sep sept oct nov dec mon tue wed thu fri sat sun`.split(/\s+/),
)
const ABBREVIATIONS = new Set(
  'e.g i.e mr mrs ms dr prof st mt vs gov sen rev capt lt sgt cf z.b d.h u.a bzw ca evtl ggf inkl vgl sra'.split(
    ' ',
  ),
)
/** "Am 3. März" and "im 2. Stock": in German, the full stop makes the number an ordinal. */
const ORDINAL_RE = /(?:^|\s)\d{1,2}\.$/
const ORDINAL_LEAD_RE = /(?:^|\s)(?:der|den|dem|im|zum|zur|vom|beim|seit)\s\d{1,2}\.$/i
const MONTH_RE =
  /^(?:Januar|Februar|März|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember)(?!\p{L})/u

/** Whether the full stop that ends `before` belongs to an abbreviation or an ordinal. `next` is what follows. */
export function endsWithAbbreviation(before: string, next: string): boolean {
  if (!before.endsWith('.')) return false
  if (ORDINAL_RE.test(before)) return ORDINAL_LEAD_RE.test(before) || MONTH_RE.test(next)
  let start = before.length - 1
  while (start > 0 && /\S/.test(before[start - 1]!)) start--
  const token = before.slice(start, -1).replace(/^[("“'[]+/, '')
  const lower = token.toLowerCase()
  if (SOFT_ABBREVIATIONS.has(lower)) return /^[a-z\d$£€]/.test(next)
  // "Z. B." and "d. h."
  if (/^[a-z]$/.test(token) && (/^[a-z]\./i.test(next) || /(?:^|\s)[a-z]\. [a-z]\.$/i.test(before)))
    return true
  return /^(?:[A-Z]\.)*[A-Z]$/.test(token) || ABBREVIATIONS.has(lower)
}

export interface ListMarker {
  start: number
  /** Just after the "." or ")". */
  end: number
  n: number
}

/** Finds the numbers that number list items in a text of one line. */
export function listIndexMarkers(flat: string): ListMarker[] {
  const candidates = [...flat.matchAll(/(?<=^|[\s(])(\d{1,3})[.)](?=\s)/g)].map((match) => ({
    start: match.index,
    end: match.index + match[0].length,
    n: Number(match[1]),
  }))
  const lastAt = new Map(candidates.map(({ n, start }) => [n, start]))
  const firstAt = new Map(candidates.toReversed().map(({ n, start }) => [n, start]))
  return candidates.filter(
    ({ start, n }) =>
      flat.slice(0, start).trimEnd().endsWith(':') ||
      (start === 0 && n === 1) ||
      (lastAt.get(n + 1) ?? -1) > start ||
      (firstAt.get(n - 1) ?? start) < start,
  )
}

function joinAbbreviations(pieces: string[]): string[] {
  const sentences: string[] = []
  for (const piece of pieces) {
    if (endsWithAbbreviation(sentences.at(-1) ?? '', piece)) sentences[sentences.length - 1] += ` ${piece}`
    else sentences.push(piece)
  }
  return sentences.filter(Boolean)
}

/** Splits at every sentence mark, except after a list item's number or an abbreviation. */
export function splitSpokenSentences(text: string): string[] {
  const flat = oneLine(text)
  const markerEnds = new Set(listIndexMarkers(flat).map(({ end }) => end))
  const cuts = [...flat.matchAll(/(?<=[.!?…]) /g)]
    .map(({ index }) => index)
    .filter((at) => !markerEnds.has(at))
  return joinAbbreviations([-1, ...cuts].map((cut, at) => flat.slice(cut + 1, cuts[at])))
}

/** Splits only where the next sentence begins with a capital, a digit or a currency sign. */
export function splitSentences(text: string): string[] {
  return joinAbbreviations(oneLine(text).split(/(?<=[.!?…]) (?=["“'([]?[\p{Lu}\d$£€])/u))
}

/** Splits at every sentence mark, with its closing quotes and brackets, except after an abbreviation. */
export function sentencesOf(text: string): string[] {
  const flat = oneLine(text)
  const ends = [...flat.matchAll(/[.!?]["'”’)\]]*(?= |$)/g)]
    .map((end) => end.index + end[0].length)
    .filter((end) => !endsWithAbbreviation(flat.slice(0, end), flat.slice(end + 1)))
  return [0, ...ends].map((start, at) => flat.slice(start, ends[at]).trim()).filter(Boolean)
}
