/*
 * Collects the apps, browser tabs and coding sessions that are open at the moment into one plain
 * object. Windows and tabs are read in parallel, and a read that rejects becomes an empty list, so
 * one does not cost the other. Sessions are read after both have settled.
 */
import type { AgentSession } from '../../../shared/coding/live-work.ts'
import type { BrowserStrip } from '../../../shared/ipc/desktop.ts'
import type { WindowList } from '../../../shared/ipc/windows.ts'
import type { StarterContextProbe } from './chips.ts'

export interface ProbeDeps {
  listWindows(options: { fresh: true; quiet: true; axProbe: false }): Promise<WindowList>
  browserWindows(): Promise<BrowserStrip[]>
  agentSessions(): readonly Pick<AgentSession, 'agent' | 'projectName' | 'projectPath'>[]
}

/**
 * Empty segments are skipped, so `/work/habits/` and `C:\work\habits` both give `habits`.
 */
const lastSegment = (path: string): string => path.split(/[\\/]/).findLast(Boolean) ?? ''

/** Reads what is open on the desktop. What can't be read is left out. */
export async function defaultStarterContextProbe(deps: ProbeDeps): Promise<StarterContextProbe> {
  const [windows, strips] = await Promise.all([
    deps.listWindows({ fresh: true, quiet: true, axProbe: false }).then(
      (list) => list.windows,
      () => [],
    ),
    deps.browserWindows().catch(() => []),
  ])
  // Keyed by the lower-case name, so `Safari` and `safari ` count once and the first spelling is
  // kept.
  const apps = new Map<string, string>()
  for (const { app } of windows) {
    const name = app.trim()
    if (name && !apps.has(name.toLowerCase())) apps.set(name.toLowerCase(), name)
  }
  return {
    apps: [...apps.values()],
    tabs: strips.flatMap(({ app, tabs }) => tabs.map(({ title }) => ({ app, title }))),
    sessions: deps.agentSessions().map(({ agent, projectName, projectPath }) => ({
      agent,
      projectName: projectName || lastSegment(projectPath),
    })),
  }
}
