import type { SessionRow } from '../../../../shared/loop/situation.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { detectCliAgentFromTitle, sniffModelFromScreenText } from '../../../desktop/terminals/cli-sniffing.ts'
import type { Handles } from '../../names/handles.ts'
import { normPath } from '../../names/path-key.ts'
import { LIMITS } from '../limits.ts'
import type { AgentSessionReading, TermTabRow } from '../readers.ts'
import { type OwnedWindow, placeSessions } from './place-sessions.ts'

interface SessionContext {
  handles: Handles
  frontApp: string
  /** The end of the front terminal's text. */
  frontText?: string
  windows: readonly OwnedWindow[]
  nowMs: number
}

function sessionRow(
  tab: TermTabRow | undefined,
  session: AgentSessionReading | undefined,
  { handles, frontApp, frontText = '', nowMs }: SessionContext,
): SessionRow {
  const app = tab?.app ?? session?.app ?? ''
  const cwd = session?.cwd ?? tab?.cwd
  const agent = session?.agent ?? tab?.agent
  const front = app === frontApp && tab?.window === 0 && tab.selected
  const titled = session ? null : detectCliAgentFromTitle(tab?.title ?? '')
  const identity = presentFields({
    tty: tab?.tty ?? session?.tty,
    shellPid: tab?.shellPid,
    cwd,
    agent,
    sessionId: session?.sessionId,
    pid: tab?.pid,
    window: tab?.window,
    tab: tab?.tab,
  })
  return {
    id: handles.idFor('s', { kind: 'session', app, ...identity }),
    kind: agent ?? 'shell',
    app,
    state: session?.state ?? 'open',
    ...presentFields({
      title: trimmedText(tab?.title || session?.title, LIMITS.title),
      cwd,
      project: session?.project,
      front,
      cli: titled?.cli,
      doing: trimmedText(session?.doing ?? titled?.doing, LIMITS.title),
      asks: trimmedText(session?.asks, LIMITS.question),
      title_stale: session?.titleStale,
      model: session?.model ?? (front && (agent || titled) ? sniffModelFromScreenText(frontText) : null),
      age_min: session?.startedAt && Math.max(0, Math.round((nowMs - session.startedAt) / 60_000)),
    }),
  }
}

/**
 * Finds the coding agent's session of each tab: by the tty, else by agent and folder where only one tab and one session
 * of these are left. Some terminals tell no tty of a tab, and Windows none of a session.
 */
function sessionsInTabs(tabs: readonly TermTabRow[], sessions: readonly AgentSessionReading[]) {
  const byTty = tabs.map((tab) => sessions.find(({ tty }) => tty && tty === tab.tty))
  const leftTabs = tabs.filter((_, at) => !byTty[at])
  const leftSessions = sessions.filter((session) => !byTty.includes(session))
  const fits = (tab: TermTabRow, { agent, cwd = '', tty, app }: AgentSessionReading) =>
    agent === tab.agent &&
    !!cwd &&
    normPath(cwd) === normPath(tab.cwd ?? '') &&
    !(tty && tab.tty) &&
    (!app || app === tab.app)
  return tabs.map((tab, at) => {
    const [session, ...others] = byTty[at] ? [] : leftSessions.filter((each) => fits(tab, each))
    const isOnly =
      session && others.length === 0 && leftTabs.filter((each) => fits(each, session)).length === 1
    return byTty[at] ?? (isOnly ? session : undefined)
  })
}

/** One row for each terminal tab, joined with the coding agent in it; then the agents that have no tab. */
export function sessionRows(
  tabs: readonly TermTabRow[],
  sessions: readonly AgentSessionReading[],
  context: SessionContext,
): SessionRow[] {
  const inTabs = sessionsInTabs(tabs, sessions)
  const rows = [
    ...tabs.map((tab, index) => sessionRow(tab, inTabs[index], context)),
    ...sessions
      .filter((session) => !inTabs.includes(session))
      .map((session) => sessionRow(undefined, session, context)),
  ]
  // Two readers can report the same tab.
  const unique = new Map(placeSessions(rows, tabs, context.windows).map((row) => [row.id, row]))
  return [...unique.values()].sort((a, b) => Number(!!b.front) - Number(!!a.front))
}
