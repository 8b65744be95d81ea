/*
 * Brings turns into the shape in which a session keeps them, and adds them to it. cleanTurn trims
 * and limits the fields of one turn; withTurn appends a turn as it is given, so cleaning has to
 * come first. It then refreshes the pages and folds the turns above the limit into the summary.
 * Only mergeUrl changes its argument, which is a copy that withTurn has just made.
 */
import { stripUrl } from '../../../shared/asks/strip-url.ts'
import type { SavedNote } from '../../../shared/loop/outcome.ts'
import { trimmedText } from '../../../shared/util/cut-text.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { askIdsOf, MAX_URLS_PER_SESSION, type SessionTurn, type WorkSession } from './session.ts'

export const MAX_TURNS_PER_SESSION = 30
const MAX_TURN_MEMORIES = 6
const PROMPT_CAP = 200
const OUTCOME_CAP = 250
const SUBJECT_CAP = 200
const SUMMARY_CAP = 800
const PAGE_LABEL_CAP = 120
const WEB_ADDRESS_RE = /^\s*https?:\/\//i

const distinct = (texts: readonly string[], limit: number) =>
  [...new Set(texts.filter(Boolean))].slice(0, limit)

export const cleanMemoryText = (text: string): string => oneLine(text, 180)

/** The notes as a turn keeps them, each text once in any letter case. */
export function cleanNotes(notes: readonly SavedNote[]): SavedNote[] {
  const distinct = new Map<string, SavedNote>()
  // The first spelling wins, with its id: after "Likes tea", a note "likes TEA" has the same key
  // and is left out.
  for (const { id, text: given } of notes) {
    const text = cleanMemoryText(given)
    const key = text.toLowerCase()
    if (text && !distinct.has(key)) distinct.set(key, { ...(id && { id }), text })
  }
  return [...distinct.values()].slice(0, MAX_TURN_MEMORIES)
}

/** Whether the ask did nothing but save notes. One that was answered too has another route. */
export const onlySavedNotes = ({ actions = [], urls, route }: SessionTurn): boolean =>
  /^loop(?::do)?$/.test(route) &&
  urls.length === 0 &&
  actions.length > 0 &&
  actions.every(({ tool }) => tool === 'memory_write')

export function cleanTurn(turn: Partial<SessionTurn>): SessionTurn {
  const apps = distinct(turn.apps?.map((app) => trimmedText(app, 60)) ?? [], 6)
  // Addresses are stripped before they are compared, so links that differ only in the stripped
  // parts become one, under the first label.
  const links = (turn.links ?? [])
    .map(({ label, url }) => ({ label: oneLine(label, 80), url: stripUrl(url) }))
    .filter(({ url }, at, all) => WEB_ADDRESS_RE.test(url) && all.findIndex((l) => l.url === url) === at)
    .slice(0, 5)
  // A target that is no web address is left out, but its action stays. Actions without a tool or
  // label go before the cut, so they take no place.
  const actions = (turn.actions ?? [])
    .map(({ tool, label, state, target = '' }) => ({
      tool: trimmedText(tool, 32),
      label: oneLine(label, 80),
      state: trimmedText(state, 24) || 'verified',
      ...(WEB_ADDRESS_RE.test(target) && { target: stripUrl(target) }),
    }))
    .filter(({ tool, label }) => tool && label)
    .slice(0, 8)
  const memories = cleanNotes(turn.memories ?? [])
  // A given id and time are kept. A turn counts as ok unless it says false, and its own addresses
  // come before those of its links when only five fit.
  return {
    id: turn.id || crypto.randomUUID(),
    at: turn.at ?? Date.now(),
    prompt: trimmedText(turn.prompt, PROMPT_CAP),
    outcome: trimmedText(turn.outcome, OUTCOME_CAP),
    ok: turn.ok !== false,
    subject: trimmedText(turn.subject, SUBJECT_CAP),
    urls: distinct([...(turn.urls ?? []).map(stripUrl), ...links.map(({ url }) => url)], 5),
    app: trimmedText(turn.app || apps[0], 120),
    route: trimmedText(turn.route, 40),
    ...presentFields({
      askId: trimmedText(turn.askId, 120),
      earlierAskIds: turn.earlierAskIds,
      follows: turn.follows,
      apps,
      links,
      actions,
      memories,
    }),
  }
}

/** Moves the oldest turns into the summary, which does not tell of notes: those can be forgotten. */
export function foldOldestTurns(session: WorkSession, count: number): WorkSession {
  // withTurn passes a negative count while there is room. With 25 turns it is -5, and slice(0, -5)
  // would fold 20 of them.
  if (count <= 0) return session
  const folded = session.turns.slice(0, count)
  const told = folded
    .filter((turn) => !onlySavedNotes(turn))
    .map(({ subject, outcome }) => subject || outcome)
  // The summary is cut at its end, so once it is full, later folds add no text to it.
  return {
    ...session,
    summary: [session.summary, ...told].filter(Boolean).join('; ').slice(0, SUMMARY_CAP),
    foldedAskIds: askIdsOf({ ...session, turns: folded }),
    turns: session.turns.slice(count),
  }
}

/** Adds or refreshes a page of the session, in place. */
function mergeUrl(session: WorkSession, url: string, label: string): void {
  // A known page keeps its label unless that is empty, and moves to the front. The pages at the
  // end are the ones that the limit drops.
  const held = session.urls.find((page) => page.url === url)
  const page = { url, label: held?.label || label.slice(0, PAGE_LABEL_CAP), lastSeenAt: Date.now() }
  session.urls = [page, ...session.urls.filter((other) => other !== held)].slice(0, MAX_URLS_PER_SESSION)
}

export function withTurn(session: WorkSession, turn: SessionTurn): WorkSession {
  const next = {
    ...session,
    ...presentFields({
      askId: turn.askId,
      subject: turn.subject,
      lastError: !turn.ok && turn.outcome,
      lastTarget: turn.app || turn.subject,
    }),
    turns: [...session.turns, turn],
    turnCount: session.turnCount + 1,
    updatedAt: turn.at,
  }
  for (const url of turn.urls) mergeUrl(next, url, turn.subject)
  // With 31 turns, one is folded. turnCount has already counted it and stays 31.
  return foldOldestTurns(next, next.turns.length - MAX_TURNS_PER_SESSION)
}
