import type { Platform } from '../../../../platform/platform.ts'
import type { AgentSession } from '../../../../shared/coding/live-work.ts'
import { sleepAbortable } from '../../../../shared/util/sleep-abortable.ts'
import type { AgentWork } from '../../../coding/agent-work.ts'
import { isServing } from '../../../coding/dev-servers/probe.ts'
import { hasKeyboard } from '../../../coding/session-work/typing.ts'
import type { Terminals } from '../../../desktop/terminals/install.ts'
import type { Toolchain } from '../../../desktop/toolchain/toolchain.ts'
import type { CommandPolicy } from '../../../safety/commands/policy.ts'
import type { LoopTool } from '../../loop/tool-contract.ts'
import type { Handles, SessionHandle } from '../../names/handles.ts'
import type { FocusResult } from '../../tools/open/deps.ts'
import { type NamedProjects, projectByName } from '../../tools/project-by-name.ts'
import { sessionTool } from '../../tools/session/session-tool.ts'
import { createExecOut } from '../commands/exec-out.ts'
import { createLinePolicy, type LinePolicyDeps } from '../commands/line-policy.ts'
import type { OpeningAsk } from '../open/deps.ts'
import { agentPresent, ghUser } from './agent-lookups.ts'
import { createShellWork } from './shell-work.ts'

interface LiveSessionsDeps extends NamedProjects {
  os: Platform['os']
  log: LinePolicyDeps['log']
  handles: Handles
  agentWork: Pick<AgentWork, 'handOff' | 'typeIntoAgent' | 'sendFollowUp'>
  agentSessions(): readonly AgentSession[]
  terminals: Terminals
  toolchain: Toolchain
  commandPolicy: CommandPolicy
  isBlockedPath(path: string): boolean
  sessionText(handle: SessionHandle): Promise<string | null>
  openingAsk(askId: string): OpeningAsk
  intendedRaise(): void
  focus(handle: SessionHandle): Promise<FocusResult>
}

/** The session tool, connected to this computer. */
export function liveSessionTool(deps: LiveSessionsDeps): LoopTool {
  const { os, terminals, toolchain, agentWork } = deps
  const system = os.name
  const judgeLine = createLinePolicy(deps)
  const execOut = createExecOut(os, toolchain)
  const { handOff, typeIntoAgent } = agentWork

  return sessionTool(
    {
      system,
      home: os.homeFolder,
      work: (askId) =>
        createShellWork(
          { system, terminals, judgeLine, handOff, intendedRaise: deps.intendedRaise },
          deps.openingAsk(askId),
        ),
      isBlockedPath: deps.isBlockedPath,
      projectByName: (name) => projectByName(deps, name),
      readTty: (tty, app) => terminals.sessionText({ tty, app }),
      readText: deps.sessionText,
      tabIdle: async (tty) => (await terminals.ttyForegroundState(tty)) === 'idle',
      serving: isServing,
      hasKeyboard: (tty, agent) => hasKeyboard(terminals.processes, tty, agent),
      typeIntoAgent,
      async sendFollowUp(sessionId, text) {
        const session = deps.agentSessions().find((each) => each.sessionId === sessionId)
        if (!session) throw new Error('This session has ended; nothing was sent.')
        await agentWork.sendFollowUp(session, text)
      },
      focus: deps.focus,
      briefPolicy: deps.commandPolicy.classifyText,
      agentPresent: (agent) => agentPresent(toolchain, agent),
      ghUser: () => ghUser(execOut),
      sleep: sleepAbortable,
    },
    deps.handles,
  )
}
