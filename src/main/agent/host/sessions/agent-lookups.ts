import type { AgentSession } from '../../../../shared/coding/live-work.ts'
import { asObject, parseJson, textOr } from '../../../../shared/util/json.ts'
import { normalFolder } from '../../../desktop/terminals/host-terminal.ts'
import type { Toolchain } from '../../../desktop/toolchain/toolchain.ts'
import type { ExecOut } from '../commands/exec-out.ts'

const GH_TIMEOUT_MS = 4000

/** The newest session of that coding agent in the folder. */
export function findAgentSession(sessions: readonly AgentSession[], agent: string, folder: string) {
  const [newest] = sessions
    .filter(
      (session) => session.agent === agent && normalFolder(session.projectPath) === normalFolder(folder),
    )
    .sort((a, b) => b.updatedAt - a.updatedAt)
  return newest ? { sessionId: newest.sessionId, ...(newest.hostApp && { app: newest.hostApp }) } : null
}

export async function agentPresent(toolchain: Toolchain, agent: string): Promise<boolean> {
  await toolchain.primeLoginPath()
  return toolchain.hasCli(agent === 'codex' ? 'codex' : 'claude')
}

/** The account that gh is signed in to; null when there is none, or no gh. */
export async function ghUser(execOut: ExecOut) {
  const result = await execOut('gh', ['api', 'user'], GH_TIMEOUT_MS)
  // gh prints the object on one line, and may print warnings on others.
  const lines = result?.code === 0 ? result.out.split('\n') : []
  const { login, name, id, email } = lines.map((line) => asObject(parseJson(line))).find(Boolean) ?? {}
  if (typeof login !== 'string' || !login) return null
  return {
    login,
    name: textOr(name, null),
    id: typeof id === 'number' ? id : null,
    email: textOr(email, null),
  }
}
