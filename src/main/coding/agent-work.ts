import type { Platform } from '../../platform/platform.ts'
import type { Helper } from '../desktop/helper/install.ts'
import type { Terminals } from '../desktop/terminals/install.ts'
import type { Toolchain } from '../desktop/toolchain/toolchain.ts'
import { createLiveDevServers } from './dev-servers/listening.ts'
import { createHandOff } from './hand-off/hand-off.ts'
import { createFollowUps } from './session-work/follow-ups.ts'
import { createSessionRaiser } from './session-work/raise-session.ts'
import { createAgentTyping } from './session-work/typing.ts'
import { createWindowsWork } from './windows/work.ts'

const WORK_WINDOW_MS = 30 * 60_000

interface AgentWorkDeps {
  platform: Pick<Platform, 'os'>
  helper: Pick<Helper, 'axBinaryPath'>
  terminals: Terminals
  toolchain: Toolchain
}

export type AgentWork = ReturnType<typeof installAgentWork>

/** Starts coding agents, writes to them and brings them to the front. */
export function installAgentWork({ platform, helper, terminals, toolchain }: AgentWorkDeps) {
  const { os } = platform
  const windows = os.name === 'win32' ? createWindowsWork({ os, helperPath: helper.axBinaryPath }) : undefined
  const servers = createLiveDevServers(os)
  const handOff = createHandOff({ os, terminals, startOnWindows: windows?.startAgent })
  let handedOffAt = Number.NEGATIVE_INFINITY

  return {
    handOff(...request: Parameters<typeof handOff>) {
      handedOffAt = Date.now()
      return handOff(...request)
    },
    /** Whether Jarn gave work to an agent so lately that a new dev server may belong to it. */
    hasHandedOffLately: () => Date.now() - handedOffAt < WORK_WINDOW_MS,
    typeIntoAgent: windows?.typeIntoAgent ?? createAgentTyping(terminals),
    /** Set on Windows only. */
    windows,
    /** The tabs that Jarn opened itself, where the user's can't be read. */
    shellTabs: async () => (await windows?.tabs.termTabs()) ?? null,
    /** What the terminal of a process shows. Null off Windows, where the terminals themselves are read. */
    consoleText: async (pid: number, windowTitle?: string) =>
      (await windows?.tabs.frontText(pid, windowTitle)) ?? null,
    raiseTty: (tty: string, app: string) =>
      windows?.tabs.isOwn(tty) ? windows.tabs.focus(tty) : terminals.ttyIo.raise(tty, app),
    sendProjectFollowUp: createFollowUps({ os, toolchain, terminals }),
    raiseSession: createSessionRaiser({ os, terminals }),
    devServerPlaces: servers.latest,
    readDevServers: servers.fresh,
  }
}
