/*
 * Turns whatever a page sends into a LoopRequest whose fields have known types and limited sizes.
 * cleanInput builds a new object field by field, so unknown fields never get through, and hands
 * each nested part to a cleaner of its own. A bad optional part is left out or given a default;
 * only a bad id or missing words refuse the whole request.
 */
import { isWebLink } from '../../../../shared/loop/plan/ids.ts'
import { EFFECTS, isOneOf } from '../../../../shared/loop/plan/vocabulary.ts'
import {
  ASK_ID_RE,
  type LoopPlace,
  type LoopRequest,
  type PageAnswer,
  type PageOffer,
  type PendingConfirm,
  PLACE_FROM,
} from '../../../../shared/loop/request.ts'
import { fenceTabTitle } from '../../../../shared/setup/tab-ask.ts'
import { cutWithNote } from '../../../../shared/util/cut-text.ts'
import { asObject, numberOr, textOr } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { listOf } from '../../../../shared/util/present.ts'

export const PLACES_MAX = 200
/** Users paste whole articles into an ask. */
const SAID_MAX = 30_000
const READING_MAX = 8000
const STYLES_MAX = 8
const STYLE_CHARS_MAX = 200
const PLACE_URL_MAX = 300
const PAGE_ANSWERS_MAX = 4
const LISTED_MAX = 2000
const UNFINISHED_MAX = 3

const cleanText = (value: unknown, max: number) => textOr(value, '').trim().slice(0, max)
/**
 * A number can be finite and still lie beyond the range of Date. Such a time would make
 * toISOString throw when the page's answers are added to the thread.
 */
const isTime = (ms: number) => ms > 0 && !Number.isNaN(new Date(ms).getTime())
const cleanAskId = (value: unknown) =>
  typeof value === 'string' && ASK_ID_RE.test(value) ? value : undefined

function cleanPendingConfirm(value: unknown): PendingConfirm | undefined {
  const given = asObject(value) ?? {}
  const askId = cleanAskId(given.askId)
  const step = cleanText(given.step, 80)
  if (!askId || !step) return undefined
  const destination = cleanText(given.destination, 200)
  // -1 marks a missing turn, because 0 is a valid one. Below, 2.7 becomes 2, and a negative turn
  // is left out.
  const resumeTurn = numberOr(given.resumeTurn, -1)
  return {
    askId,
    step,
    preview: cleanText(given.preview, 600),
    question: cleanText(given.question, 1800),
    effect: isOneOf(EFFECTS, given.effect) ? given.effect : 'change',
    ...(destination && { destination }),
    ...(resumeTurn >= 0 && { resumeTurn: Math.floor(resumeTurn) }),
  }
}

function cleanPageAnswers(value: unknown): PageAnswer[] {
  // Keeps the last four entries. They are counted before they are checked, so an invalid one uses
  // up a slot.
  const given = Array.isArray(value) ? value.slice(-PAGE_ANSWERS_MAX) : []
  return given.flatMap((entry) => {
    const fields = asObject(entry) ?? {}
    const askId = cleanAskId(fields.askId)
    const said = cleanText(fields.said, 300)
    const answer = cleanText(fields.answer, 1200)
    const listed = cleanText(fields.listed, LISTED_MAX)
    // A missing time becomes 0, which isTime refuses, so the entry is dropped.
    const at = numberOr(fields.at, 0)
    return askId && said && answer && isTime(at) ? { askId, said, answer, ...(listed && { listed }), at } : []
  })
}

function cleanOffer(value: unknown): PageOffer | undefined {
  const given = asObject(value) ?? {}
  const askId = cleanAskId(given.askId)
  const line = cleanText(given.line, 200)
  return askId && line ? { askId, line } : undefined
}

export function cleanPlaces(value: unknown): LoopPlace[] {
  const places = new Map<string, LoopPlace>()
  for (const entry of Array.isArray(value) ? value : []) {
    // Counts only the places that were kept, so invalid entries and duplicates don't crowd out
    // valid ones.
    if (places.size >= PLACES_MAX) break
    const given = asObject(entry) ?? {}
    const name = oneLine(textOr(given.name, ''), 60)
    const url = textOr(given.url, '').trim()
    // The separator keeps name and link apart, so "ab" with "c" can't equal "a" with "bc". Letter
    // case is ignored in both.
    const key = `${name}\0${url}`.toLowerCase()
    // A link that is too long is refused, not cut, since a shortened one would lead elsewhere.
    if (!name || url.length > PLACE_URL_MAX || !isWebLink(url) || places.has(key)) continue
    places.set(key, { name, url, from: isOneOf(PLACE_FROM, given.from) ? given.from : 'site' })
  }
  return [...places.values()]
}

/** Validates a page's request. Returns nothing when it has no valid id or no words. */
export function cleanInput(request: unknown): LoopRequest | undefined {
  const given = asObject(request) ?? {}
  const ask_id = cleanAskId(given.ask_id)
  const said = fenceTabTitle(cutWithNote(textOr(given.said, '').trim(), SAID_MAX))
  if (!ask_id || !said) return undefined
  const own = cleanText(given.own, SAID_MAX)
  const reading = cleanText(given.reading, READING_MAX)
  const pending_confirm = cleanPendingConfirm(given.pending_confirm)
  // An explicit id comes first. If it is missing or invalid, the ask follows the one whose card is
  // still open.
  const follows = cleanAskId(given.follows) ?? pending_confirm?.askId
  // Cut to three before the ids are checked, unlike the places, so an invalid id takes up one of
  // the three.
  const unfinished = listOf(given.unfinished)
    .slice(0, UNFINISHED_MAX)
    .flatMap((id) => cleanAskId(id) ?? [])
  const places = cleanPlaces(given.places)
  const style = listOf(given.style)
    .slice(0, STYLES_MAX)
    .map((text) => oneLine(textOr(text, ''), STYLE_CHARS_MAX))
  const page_answers = cleanPageAnswers(given.page_answers)
  const offer = cleanOffer(given.offer)
  // Empty parts are left out instead of being set to undefined, and flags count only when they are
  // exactly true, so the text "true" doesn't set one.
  return {
    ask_id,
    said,
    ...(own && { own }),
    ...(reading && { reading }),
    via: given.via === 'typed' ? 'typed' : 'voice',
    ...(given.pointing === true && { pointing: true }),
    ...(follows && { follows }),
    ...(unfinished.length > 0 && { unfinished }),
    ...(given.secret === true && { secret: true }),
    ...(pending_confirm && { pending_confirm }),
    ...(places.length > 0 && { places }),
    ...(style.length > 0 && { style }),
    ...(page_answers.length > 0 && { page_answers }),
    ...(offer && { offer }),
    ...(given.voice_line === true && { voice_line: true }),
  }
}
