import { stripUrl } from '../../../shared/asks/strip-url.ts'
import { trimmedText } from '../../../shared/util/cut-text.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { MAX_URLS_PER_SESSION, type SessionTurn, type WorkSession } from './session.ts'

export const MAX_TURNS_PER_SESSION = 30
export const MAX_TURN_MEMORIES = 6
const PROMPT_CAP = 200
const OUTCOME_CAP = 250
const SUBJECT_CAP = 200
const SUMMARY_CAP = 800
const PAGE_LABEL_CAP = 120
const WEB_ADDRESS_RE = /^\s*https?:\/\//i

const distinct = (texts: readonly string[], limit: number) =>
  [...new Set(texts.filter(Boolean))].slice(0, limit)

export const cleanMemoryText = (text: string): string => oneLine(text, 180)

export function cleanTurn(turn: Partial<SessionTurn>): SessionTurn {
  const apps = distinct(turn.apps?.map((app) => trimmedText(app, 60)) ?? [], 6)
  const links = (turn.links ?? [])
    .map(({ label, url }) => ({ label: oneLine(label, 80), url: stripUrl(url) }))
    .filter(({ url }, at, all) => WEB_ADDRESS_RE.test(url) && all.findIndex((l) => l.url === url) === at)
    .slice(0, 5)
  const actions = (turn.actions ?? [])
    .map(({ tool, label, state, target = '' }) => ({
      tool: trimmedText(tool, 32),
      label: oneLine(label, 80),
      state: trimmedText(state, 24) || 'verified',
      ...(WEB_ADDRESS_RE.test(target) && { target: stripUrl(target) }),
    }))
    .filter(({ tool, label }) => tool && label)
    .slice(0, 8)
  const memories = distinct(turn.memories?.map(cleanMemoryText) ?? [], MAX_TURN_MEMORIES)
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
    ...presentFields({ askId: trimmedText(turn.askId, 120), apps, links, actions, memories }),
  }
}

/** Moves the oldest turns into the summary. */
export function foldOldestTurns(session: WorkSession, count: number): WorkSession {
  if (count <= 0) return session
  const folded = session.turns.slice(0, count).map(({ subject, outcome }) => subject || outcome)
  const summary = [session.summary, ...folded].filter(Boolean).join('; ').slice(0, SUMMARY_CAP)
  return { ...session, summary, turns: session.turns.slice(count) }
}

/** Adds or refreshes a page of the session, in place. */
function mergeUrl(session: WorkSession, url: string, label: string): void {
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
  return foldOldestTurns(next, next.turns.length - MAX_TURNS_PER_SESSION)
}
