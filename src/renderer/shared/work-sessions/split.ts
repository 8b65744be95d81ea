import { TITLE_FALLBACK, taskDisplayTitle } from '../../../shared/asks/display-title.ts'
import { joinsOpenSession } from './follow-on.ts'
import { MAX_URLS_PER_SESSION, type SessionPage, type SessionTurn, type WorkSession } from './session.ts'

const NEW_SESSION_TITLE = 'New Session'

export function memorableTitle(text: string): string {
  const title = taskDisplayTitle(text)
  return title === TITLE_FALLBACK ? NEW_SESSION_TITLE : title
}

function pagesOf(turns: readonly SessionTurn[]): SessionPage[] {
  const pages = new Map<string, SessionPage>()
  for (const { urls, links = [], subject, at } of turns)
    for (const { url, label } of [...urls.map((url) => ({ url, label: '' })), ...links])
      pages.set(url, { url, label: label || subject, lastSeenAt: at })
  return [...pages.values()].slice(0, MAX_URLS_PER_SESSION)
}

/** The session as if it had only these turns, of which there is at least one. */
function sessionOf(session: WorkSession, turns: SessionTurn[]): WorkSession {
  const [first, last] = [turns[0]!, turns.at(-1)!]
  return {
    ...session,
    title: memorableTitle(first.prompt),
    createdAt: first.at,
    updatedAt: last.at,
    turns,
    turnCount: turns.length,
    subject: last.subject || first.subject,
    askId: turns.findLast(({ askId }) => askId)?.askId ?? session.askId,
    urls: pagesOf(turns),
  }
}

function split(session: WorkSession): WorkSession[] {
  const groups: SessionTurn[][] = []
  for (const turn of session.turns) {
    const group = groups.at(-1)
    const context = { now: turn.at, app: turn.app, url: turn.urls[0], follows: turn.follows }
    if (group && joinsOpenSession(turn.prompt, sessionOf(session, group), context)) group.push(turn)
    else groups.push([turn])
  }
  if (groups.length <= 1) return [session]
  // The last group keeps the id and the status, so an active session stays active.
  return groups.map((turns, at) => ({
    ...sessionOf(session, turns),
    // What was folded came before the first group.
    ...(at > 0 && { summary: '', foldedAskIds: [] }),
    ...(at < groups.length - 1 && { id: `${session.id}--g${at}`, status: 'paused' as const }),
  }))
}

export function splitMismatchedSessions(all: readonly WorkSession[]) {
  const parts = all.flatMap(split)
  // A session that is split again produces ids that its earlier parts already have.
  const taken = new Set<string>()
  const sessions = parts.toReversed().map((session) => {
    const id = taken.has(session.id) ? `${session.id}-${session.createdAt}` : session.id
    taken.add(id)
    return { ...session, id }
  })
  return { sessions: sessions.reverse(), changed: parts.length > all.length }
}
