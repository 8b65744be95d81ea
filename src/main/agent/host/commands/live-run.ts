/*
 * Builds the run tool from one deps object, which is shared by the folder lookups, the line
 * policy, the command output and the gh runner. Judgements on reads go through that same line
 * policy, with the app's own data folder added.
 */
import { createRunGh } from '../../../desktop/toolchain/github/run-gh.ts'
import type { LoopTool } from '../../loop/tool-contract.ts'
import { runTool } from '../../tools/run/run-tool.ts'
import { createExecOut } from './exec-out.ts'
import { createLinePolicy, type LinePolicyDeps } from './line-policy.ts'
import { createLiveFolders, type LiveFoldersDeps } from './live-folders.ts'

interface LiveRunDeps extends LinePolicyDeps, LiveFoldersDeps {
  os: LiveFoldersDeps['os']
  userData: string
}

/** The run tool, connected to this computer. */
export function liveRunTool(deps: LiveRunDeps): LoopTool {
  const { os, userData, toolchain } = deps
  const { readableFolder, gitRoot, riskyGitSetting } = createLiveFolders(deps)
  const judgeLine = createLinePolicy(deps)

  return runTool({
    os,
    toolchain,
    execOut: createExecOut(os, toolchain),
    runGh: createRunGh({ os, toolchain, env: process.env }),
    // The user data folder is added here, so the run tool passes just the ask, line and folder.
    judgeRead: (askId, line, folder) => judgeLine(askId, line, folder, { ownData: [userData] }),
    readableFolder,
    gitRoot,
    riskyGitSetting,
  })
}
