import type { SessionRow } from '../../../../shared/loop/situation.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { Handles } from '../handles.ts'
import { LIMITS } from '../limits.ts'
import type { AgentSessionReading, TermTabRow } from '../readers.ts'

interface SessionContext {
  handles: Handles
  frontApp: string
  nowMs: number
}

function sessionRow(
  tab: TermTabRow | undefined,
  session: AgentSessionReading | undefined,
  { handles, frontApp, nowMs }: SessionContext,
): SessionRow {
  const app = tab?.app ?? session?.app ?? ''
  const cwd = session?.cwd ?? tab?.cwd
  const identity = presentFields({
    tty: tab?.tty ?? session?.tty,
    cwd,
    agent: session?.agent,
    sessionId: session?.sessionId,
    pid: tab?.pid,
    window: tab?.window,
    tab: tab?.tab,
  })
  return {
    id: handles.idFor('s', { kind: 'session', app, ...identity }),
    kind: session?.agent ?? 'shell',
    app,
    state: session?.state ?? 'open',
    ...presentFields({
      title: trimmedText(tab?.title || session?.title, LIMITS.title),
      cwd,
      project: session?.project,
      front: app === frontApp && tab?.window === 0 && tab.selected,
      doing: trimmedText(session?.doing, LIMITS.title),
      title_stale: session?.titleStale,
      model: session?.model,
      age_min: session?.startedAt && Math.max(0, Math.round((nowMs - session.startedAt) / 60_000)),
    }),
  }
}

/** One row for each terminal tab, joined by tty with the coding agent in it; then the agents that have no tab. */
export function sessionRows(
  tabs: readonly TermTabRow[],
  sessions: readonly AgentSessionReading[],
  context: SessionContext,
): SessionRow[] {
  const inTabs = tabs.map((tab) => sessions.find(({ tty }) => tty && tty === tab.tty))
  const rows = [
    ...tabs.map((tab, index) => sessionRow(tab, inTabs[index], context)),
    ...sessions
      .filter((session) => !inTabs.includes(session))
      .map((session) => sessionRow(undefined, session, context)),
  ]
  // Two readers can report the same tab.
  const unique = new Map(rows.map((row) => [row.id, row]))
  return [...unique.values()].sort((a, b) => Number(!!b.front) - Number(!!a.front))
}
