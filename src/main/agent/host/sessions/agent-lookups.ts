import { asObject, parseJson, textOr } from '../../../../shared/util/json.ts'
import { AGENT_PROGRAMS, type StartableAgent } from '../../../coding/agent-programs.ts'
import type { Toolchain } from '../../../desktop/toolchain/toolchain.ts'
import type { ExecOut } from '../commands/exec-out.ts'

const GH_TIMEOUT_MS = 4000

export async function agentPresent(toolchain: Toolchain, agent: StartableAgent): Promise<boolean> {
  await toolchain.primeLoginPath()
  return toolchain.hasCli(AGENT_PROGRAMS[agent].command)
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
