import type { PlatformPath } from 'node:path'
import type { RunningTool } from '../../../shared/coding/live-work.ts'
import type { WorkTerminal } from '../../../shared/coding/work-context.ts'

const PATH_MAX = 4096
const APP_MAX = 120
const TERMINALS_MAX = 256
const TOOLS_MAX = 32
const CONTROL = /\p{Cc}/u
/** Shells, editors, pagers, agents and other programs that are no tool of a project. */
const IGNORED_COMMANDS = new Set(
  'bash zsh fish sh login sudo su vim nvim vi nano emacs less more man top htop ssh tmux screen claude codex gemini agy aider opencode cursor-agent ps lsof cat tail sleep'.split(
    ' ',
  ),
)

/** The folder in the form of a key. Empty for a path that is relative, damaged or the root. */
function absoluteDirectory(directory: string, path: PlatformPath): string {
  if (!directory || directory.length > PATH_MAX || CONTROL.test(directory) || !path.isAbsolute(directory))
    return ''
  const folder = path.normalize(directory)
  return folder === path.parse(folder).root ? '' : folder.replace(/[\\/]$/, '')
}

/** The commands that the user keeps running in terminals, apart from those of coding agents and the dev servers. */
export function deriveRunningTools(
  terminals: readonly WorkTerminal[],
  devServers: readonly { cwd: string; command: string }[],
  path: PlatformPath,
): RunningTool[] {
  const keyOf = (folder: string, command: string) => `${folder}\0${command}`
  const servers = new Set(devServers.map(({ cwd, command }) => keyOf(absoluteDirectory(cwd, path), command)))
  const tools = new Map<string, RunningTool>()
  for (const { app, cwd, command } of terminals.slice(0, TERMINALS_MAX)) {
    const projectPath = absoluteDirectory(cwd, path)
    const hostApp = app.trim()
    const isTool = projectPath && command && !IGNORED_COMMANDS.has(command.toLowerCase())
    const isKnownApp = hostApp && hostApp.length <= APP_MAX && !CONTROL.test(hostApp)
    if (!isTool || !isKnownApp || servers.has(keyOf(projectPath, command))) continue
    const id = JSON.stringify([projectPath, command, hostApp])
    tools.set(id, { id, projectPath, projectName: path.basename(projectPath), command, hostApp })
  }
  return [...tools.values()].slice(0, TOOLS_MAX)
}
