import type { SessionRow } from '../../../../shared/loop/situation.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { detectCliAgentFromTitle, sniffModelFromScreenText } from '../../../desktop/terminals/cli-sniffing.ts'
import type { Handles } from '../../names/handles.ts'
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
  const unique = new Map(placeSessions(rows, tabs, context.windows).map((row) => [row.id, row]))
  return [...unique.values()].sort((a, b) => Number(!!b.front) - Number(!!a.front))
}
