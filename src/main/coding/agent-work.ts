import type { Platform } from '../../platform/platform.ts'
import type { Terminals } from '../desktop/terminals/install.ts'
import type { Toolchain } from '../desktop/toolchain/toolchain.ts'
import { createListeningServers } from './dev-servers/listening.ts'
import { createHandOff } from './hand-off/hand-off.ts'
import { createFollowUps } from './session-work/follow-ups.ts'
import { createSessionRaiser } from './session-work/raise-session.ts'
import { createAgentTyping } from './session-work/typing.ts'

interface AgentWorkDeps {
  platform: Pick<Platform, 'os'>
  terminals: Terminals
  toolchain: Toolchain
}

export type AgentWork = ReturnType<typeof installAgentWork>

/** Starts coding agents, writes to them and brings them to the front. */
export function installAgentWork({ platform, terminals, toolchain }: AgentWorkDeps) {
  const { os } = platform
  return {
    handOff: createHandOff({ os, terminals }),
    typeIntoAgent: createAgentTyping(terminals),
    sendFollowUp: createFollowUps({ os, toolchain, terminals }),
    raiseSession: createSessionRaiser({ os, terminals }),
    devServerPlaces: createListeningServers(os),
  }
}
