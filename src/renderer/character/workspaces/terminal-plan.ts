import { safeAbsoluteDir, type TerminalRecipe, terminalRecipe } from '../../../shared/workspaces/terminals.ts'
import type { WorkspaceTerminal } from '../../../shared/workspaces/workspaces.ts'

export interface TerminalPlan extends TerminalRecipe {
  /** The line that enters the folder. */
  cd: string
}

const LINE_MAX = 900

/** A longer line would be cut, and leave a quote open. */
const isBlockedCommand = (line: string): boolean => line.length > LINE_MAX

/** How a saved terminal is opened again; undefined when it can't be. */
export function resolveWorkspaceTerminal(
  { cwd, command }: WorkspaceTerminal,
  platform: 'darwin' | 'win32',
): TerminalPlan | undefined {
  if (!safeAbsoluteDir(cwd, platform)) return undefined
  const cd = `${platform === 'win32' ? 'Set-Location' : 'cd'} '${cwd}'`
  if (isBlockedCommand(cd)) return undefined
  return { cd, ...(terminalRecipe(command) ?? { run: '', say: '', tier: 'auto' }) }
}
