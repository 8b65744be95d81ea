/*
 * Finds out which coding agent runs in the open shells, and which shell most likely hosts the
 * agent of a project. The first goes by the front application and the shells' commands; the second
 * scores each shell by its folder and by whether its command names the agent.
 */
import type { CodingAgent } from '../../../shared/coding/live-work.ts'
import type { WorkTerminal } from '../../../shared/coding/work-context.ts'
import { isTerminalApp } from '../../../shared/workspaces/terminals.ts'

const AGENT_COMMANDS: Record<CodingAgent, RegExp> = {
  'claude-code': /(?:^|[\s/\\])claude(?:\.exe)?(?:[\s/]|$)/i,
  codex: /(?:^|[\s/\\])codex(?:\.exe)?(?:[\s/]|$)/i,
}
/**
 * Exceeds the highest folder score of 1000, so a related shell that runs the agent beats one that
 * does not.
 */
const RUNS_AGENT_SCORE = 10_000

const withoutGui = (app: string) => app.trim().replace(/-gui$/i, '')
const appKey = (app: string) =>
  withoutGui(app)
    .toLowerCase()
    .replace(/[^a-z]/g, '')

/** The form in which folders are compared. */
export const normalFolder = (folder = ''): string =>
  folder.trim().replaceAll('\\', '/').replace(/\/+$/, '').toLowerCase()

export const codingAgentOfCommand = (command: string): CodingAgent | null =>
  (['claude-code', 'codex'] as const).find((agent) => AGENT_COMMANDS[agent].test(command)) ?? null

/** The coding agent that runs in some shell of the front application. */
export function codingAgentInTerminals(
  frontApp: string,
  shells: readonly WorkTerminal[],
): CodingAgent | null {
  if (!isTerminalApp(withoutGui(frontApp))) return null
  const own = shells.filter(({ app }) => appKey(app) === appKey(frontApp))
  return own.map(({ command }) => codingAgentOfCommand(command)).find(Boolean) ?? null
}

/** How well a shell's folder fits a project, from 0 (unrelated) to 1000 (the same). */
function folderCloseness(projectPath: string, cwd: string, runsAgent: boolean): number {
  const [project, shell] = [normalFolder(projectPath), normalFolder(cwd)]
  const depth = (folder: string) => folder.split('/').filter(Boolean).length
  if (!project || !shell) return 0
  if (project === shell) return 1000
  // A shell below the project loses a point per level: for /code/shop, a shell in
  // /code/shop/web/src scores 898.
  if (shell.startsWith(`${project}/`)) return 900 - (depth(shell) - depth(project))
  if (!project.startsWith(`${shell}/`)) return 0
  // A home folder or anything above it contains too many projects to be evidence. /home/me scores
  // 0, or 3 if it runs the agent, while /home/me/code scores 103.
  const homeDepth = /^[a-z]:/.test(shell) ? 3 : 2
  if (depth(shell) > homeDepth) return 100 + depth(shell)
  return runsAgent ? 1 + depth(shell) : 0
}

/** The shell that most likely hosts the project's coding agent. */
export function pickHostTerminal(
  projectPath: string,
  shells: readonly WorkTerminal[],
  agent: CodingAgent | null,
): WorkTerminal | null {
  const scored = shells.flatMap((shell) => {
    const runsAgent = agent !== null && AGENT_COMMANDS[agent].test(shell.command)
    const closeness = folderCloseness(projectPath, shell.cwd, runsAgent)
    // An unrelated folder rules a shell out even if it runs the agent.
    return closeness > 0 ? [{ shell, score: closeness + (runsAgent ? RUNS_AGENT_SCORE : 0) }] : []
  })
  // The sort is stable, so the earlier shell wins a tie.
  return scored.sort((a, b) => b.score - a.score)[0]?.shell ?? null
}
