import type { Platform } from '../../../../platform/platform.ts'
import type { Terminals } from '../../../desktop/terminals/install.ts'
import type { Toolchain } from '../../../desktop/toolchain/toolchain.ts'
import type { LoopTool } from '../../loop/tool-contract.ts'
import { runTool } from '../../tools/run/run-tool.ts'
import { createExecOut } from './exec-out.ts'
import { createFolders, type FoldersDeps } from './folders.ts'
import { createLinePolicy, type LinePolicyDeps } from './line-policy.ts'

interface LiveRunDeps extends LinePolicyDeps {
  os: Platform['os']
  userData: string
  toolchain: Toolchain
  getActiveWorkContext: Terminals['getActiveWorkContext']
  projects: Pick<FoldersDeps, 'guarded' | 'findRoot'>
}

/** The run tool, connected to this computer. */
export function liveRunTool(deps: LiveRunDeps): LoopTool {
  const { os, userData, toolchain, isBlockedPath } = deps
  const execOut = createExecOut(os, toolchain)
  const { guarded, findRoot } = deps.projects
  const judgeLine = createLinePolicy(deps)

  async function openFolders(): Promise<string[]> {
    const { sessions, terminals } = await deps.getActiveWorkContext()
    return [...sessions.map(({ projectPath }) => projectPath), ...terminals.map(({ cwd }) => cwd)]
  }

  const folders = createFolders({ os, toolchain, execOut, isBlockedPath, openFolders, guarded, findRoot })

  return runTool({
    os,
    toolchain,
    execOut,
    judgeRead: (askId, line, folder) => judgeLine(askId, line, folder, [userData]),
    readableFolder: folders.readableFolder,
    gitRoot: folders.gitRoot,
    riskyGitSetting: folders.riskyGitSetting,
  })
}
