/*
 * Defines what a text search returns, and checks such an answer when it arrives as JSON.
 * `resultOf` derives the status from the number of matches. `parseTextTargetResult` rebuilds a
 * result from the entries that agree with the query and accepts it only if the count and the
 * status equal those given.
 */
import { type Frame, grown, liesInside, validFrame } from '../../desktop/frame.ts'
import { asObject, parseJson } from '../../util/json.ts'

const MATCHES_MAX = 8
const PROVENANCES = ['ax-range', 'ax-static', 'ocr'] as const

export interface TextTargetMatch {
  bbox: Frame
  provenance: (typeof PROVENANCES)[number]
  pid: number
  matchedText: string
}

/** "unavailable": the search did not run, or its answer is not trusted. */
export interface TextTargetResult {
  status: 'matched' | 'ambiguous' | 'not_found' | 'unavailable'
  matches: TextTargetMatch[]
}

export interface TextQuery {
  pid: number
  text: string
  region?: Frame
}

export const UNAVAILABLE: TextTargetResult = { status: 'unavailable', matches: [] }

export const isInRegion = (bbox: Frame, region: Frame | undefined): boolean =>
  !region || liesInside(bbox, grown(region, 1))

/**
 * The status counts the matches before the cut: ten matches give "ambiguous" with eight entries.
 */
export const resultOf = (matches: readonly TextTargetMatch[]): TextTargetResult => ({
  status: matches.length > 1 ? 'ambiguous' : matches.length === 1 ? 'matched' : 'not_found',
  matches: matches.slice(0, MATCHES_MAX),
})

function parseMatch(value: unknown, { pid, text, region }: TextQuery): TextTargetMatch | null {
  const given = asObject(value) ?? {}
  const { matchedText } = given
  const bbox = validFrame(given.bbox)
  const provenance = PROVENANCES.find((each) => each === given.provenance)
  // Only the case may differ: "SAVE" passes for "Save", but "Save " with a space does not.
  const isText = typeof matchedText === 'string' && matchedText.toLowerCase() === text.toLowerCase()
  return bbox && provenance && isText && given.pid === pid && isInRegion(bbox, region)
    ? { bbox, provenance, pid, matchedText }
    : null
}

/** Reads the helper's answer. One wrong match, or a status that disagrees with the matches, discredits all of it. */
export function parseTextTargetResult(output: string, query: TextQuery): TextTargetResult {
  const { status, matches } = asObject(parseJson(output)) ?? {}
  if (!Array.isArray(matches) || matches.length > MATCHES_MAX) return UNAVAILABLE
  // A rejected entry becomes an empty array and vanishes here, which the comparison of lengths
  // below then notices. An empty list with the status "not_found" is a valid answer.
  const result = resultOf(matches.flatMap((match) => parseMatch(match, query) ?? []))
  return result.matches.length === matches.length && result.status === status ? result : UNAVAILABLE
}
