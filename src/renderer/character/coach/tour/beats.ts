/*
 * Brings the stops of a tour into one form, TourBeat, whether they come from the backend, from a
 * ready list of stops or from a numbered list in a text. The numbered list first becomes
 * GuideStops, which tourBeatsFromStops then converts like ready ones. Sources without a usable
 * tour give an empty list, so a caller can try the next.
 */
import type { GuideStop } from '../../../../shared/loop/events.ts'
import { normalizeGuideStops, stopLine, stopText } from '../../../../shared/overlay/guide-stops.ts'
import { stripEmphasis } from '../../../../shared/speech/markdown.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import { trimChars } from '../../../../shared/util/trim-chars.ts'
import {
  callGuideEdge,
  type GuideEdgeBridge,
  type GuideEdgeReply,
  type GuideEdgeRequest,
} from '../guide-edge.ts'

const MAX_BEATS = 8
const TOUR_FETCH_TIMEOUT_MS = 20_000

/** One stop of a tour as it is played. `text` is the label of the control to ring. */
export interface TourBeat extends Pick<GuideStop, 'title' | 'role' | 'area'> {
  text: string
  explanation: string
  speech: string
}

/** A single beat is no tour. */
function parseTourBeats(reply: GuideEdgeReply): TourBeat[] {
  const beats = objectsOf(reply.beats)
    .map((beat) => ({
      text: stopText(beat.text, 80),
      explanation: stopLine(beat.explanation, 160),
      speech: stopLine(beat.speech, 220),
    }))
    .filter(({ text, speech }) => text && speech)
  // The count is taken after incomplete beats are gone: three beats of which two lack speech make
  // no tour, and ten complete ones are cut to eight.
  return beats.length < 2 ? [] : beats.slice(0, MAX_BEATS)
}

/** Resolves to no beats after any failure. */
export async function fetchTour(
  jarn: GuideEdgeBridge,
  request: Omit<GuideEdgeRequest, 'mode'>,
): Promise<TourBeat[]> {
  const startedAt = Date.now()
  const beats = parseTourBeats(await callGuideEdge(jarn, { ...request, mode: 'tour' }, TOUR_FETCH_TIMEOUT_MS))
  console.log(`[jarn-tour] fetched ${beats.length} stop(s) in ${Date.now() - startedAt}ms`)
  return beats
}

/**
 * A missing speech repeats the explanation, so explanation has to be destructured before it.
 */
export const tourBeatsFromStops = (stops: unknown): TourBeat[] =>
  normalizeGuideStops(stops).map(({ target, explanation = '', speech = explanation, ...hints }) => ({
    ...hints,
    text: target,
    explanation,
    speech,
  }))

function stopOfItem(given: string): GuideStop[] {
  const item = stripEmphasis(given)
  const separator = /:\s|：|\s[-–—]\s/.exec(item)
  // Without a separator, or with one at the very start, there is no name to ring.
  if (!separator?.index) return []
  const head = item.slice(0, separator.index).trim()
  const area = /\(([^()]*)\)$/.exec(head)
  // For "Settings (sidebar)" the area starts at 9, which leaves "Settings". Without an area the
  // slice end is undefined and the whole head stays.
  const target = trimChars(head.slice(0, area?.index), ` "“”„'*_`)
  return [{ target, explanation: item.slice(separator.index + separator[0].length), area: area?.[1] }]
}

/** Reads a list such as "1. Settings (sidebar): where the account lives". Only markers that continue the count are taken. */
export function parseNumberedStops(text: string): GuideStop[] {
  const markers: RegExpExecArray[] = []
  for (const marker of text.matchAll(/(?<!\S)(\d{1,2})[.)]\s/g))
    if (Number(marker[1]) === markers.length + 1) markers.push(marker)
  if (markers.length < 2) return []
  const items = markers.map((marker, at) => {
    const next = markers[at + 1]
    const item = text.slice(marker.index + marker[0].length, next?.index)
    // The last item has no marker after it, so it ends at the first blank line. Otherwise closing
    // prose would join its explanation.
    return (next ? item : item.split(/\n\s*\n/, 1)[0]!).trim()
  })
  return normalizeGuideStops(items.flatMap(stopOfItem))
}
