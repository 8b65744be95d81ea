import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { expandHome } from '../../../../shared/util/expand-home.ts'
import type { PolicyContext } from '../../../safety/commands/context.ts'
import type { CommandPolicy } from '../../../safety/commands/policy.ts'
import { refuse, type Verdict } from '../../../safety/commands/verdict.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import { oldGateEntry } from '../../loop/action-log/bounded-trace.ts'

/** It does not exist, so every real path counts as outside the workspace. */
const UNKNOWN_FOLDER = '/nonexistent-shell-folder'

export interface LinePolicyDeps {
  os: Pick<OperatingSystem, 'name' | 'homeFolder'>
  commandPolicy: Pick<CommandPolicy, 'classifyShell'>
  isBlockedPath(path: string): boolean
  log: Pick<ActionLog, 'append'>
}

interface LineFacts extends Pick<PolicyContext, 'programs'> {
  /** The folders of Jarn's own data. With them, only a line that reads is allowed. */
  ownData?: readonly string[]
}

const psRunsDownload = (line: string) =>
  /\b(?:iex|Invoke-Expression)\b|\[scriptblock\]::Create/i.test(line) &&
  /\b(?:irm|iwr|Invoke-RestMethod|Invoke-WebRequest|curl|wget|Start-BitsTransfer)\b|Download(?:String|File)|Net\.WebClient/i.test(
    line,
  )

export type JudgeLine = ReturnType<typeof createLinePolicy>

/** Judges a line for a shell that stands in a folder, and logs the verdict. A blank folder is unknown. */
export function createLinePolicy({ os, commandPolicy, isBlockedPath, log }: LinePolicyDeps) {
  function policyInFolder(line: string, cwd: string, { ownData, programs }: LineFacts): Verdict {
    const folder = expandHome(cwd.trim(), os.homeFolder)
    if (isBlockedPath(folder)) return { ...refuse('this shell is in a folder you blocked'), blocked: true }
    if (os.name === 'win32' && psRunsDownload(line))
      return refuse('runs a script downloaded from the internet')
    return commandPolicy.classifyShell(line, {
      workspace: folder || UNKNOWN_FOLDER,
      // Otherwise a relative path would count as inside the workspace, wherever the shell stands.
      cwdUnknown: !folder,
      env: {},
      guardWorkspaceSecrets: true,
      allowSafeInlineCode: true,
      readOnly: !!ownData,
      ownData,
      programs,
    })
  }

  return function judgeLine(askId: string, line: string, cwd: string, facts: LineFacts = {}): Verdict {
    const { verdict, reason, blocked, files, stops, remediation } = policyInFolder(line, cwd, facts)
    log.append(
      oldGateEntry({ askId, at: Date.now(), site: 'classifyShell', act: 'shell', verdict, why: reason }),
    )
    return {
      verdict,
      reason,
      ...(blocked && { blocked }),
      ...(files && { files }),
      ...(stops && { stops }),
      ...(remediation && { remediation }),
    }
  }
}
