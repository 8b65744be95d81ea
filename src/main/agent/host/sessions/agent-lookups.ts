import { asObject, parseJson, textOr } from '../../../../shared/util/json.ts'
import { AGENT_PROGRAMS, type StartableAgent } from '../../../coding/agent-programs.ts'
import type { RunGh } from '../../../desktop/toolchain/github/run-gh.ts'
import type { Toolchain } from '../../../desktop/toolchain/toolchain.ts'

const GH_TIMEOUT_MS = 4000

export async function agentPresent(toolchain: Toolchain, agent: StartableAgent): Promise<boolean> {
  await toolchain.primeLoginPath()
  return toolchain.hasCli(AGENT_PROGRAMS[agent].command)
}

/** The account that gh is signed in to; null when there is none, or no gh. */
export async function ghUser(runGh: RunGh) {
  const { out } = await runGh(['api', 'user'], { timeoutMs: GH_TIMEOUT_MS })
  const { login, name, id, email } = asObject(parseJson(out)) ?? {}
  if (typeof login !== 'string' || !login) return null
  return {
    login,
    name: textOr(name, null),
    id: typeof id === 'number' ? id : null,
    email: textOr(email, null),
  }
}
