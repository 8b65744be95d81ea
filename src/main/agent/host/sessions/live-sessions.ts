import type { Platform } from '../../../../platform/platform.ts'
import type { AgentSession } from '../../../../shared/coding/live-work.ts'
import { sleepAbortable } from '../../../../shared/util/sleep-abortable.ts'
import type { AgentWork } from '../../../coding/agent-work.ts'
import { isServing } from '../../../coding/dev-servers/probe.ts'
import { hasKeyboard } from '../../../coding/session-work/typing.ts'
import { powershellMismatch } from '../../../coding/windows/shell-check.ts'
import type { WindowsWork } from '../../../coding/windows/work.ts'
import type { Apps } from '../../../desktop/apps/install.ts'
import type { Input } from '../../../desktop/input/install.ts'
import type { Terminals } from '../../../desktop/terminals/install.ts'
import { createRunGh } from '../../../desktop/toolchain/github/run-gh.ts'
import type { Toolchain } from '../../../desktop/toolchain/toolchain.ts'
import type { CommandPolicy } from '../../../safety/commands/policy.ts'
import type { LoopTool } from '../../loop/tool-contract.ts'
import type { Handles, SessionHandle } from '../../names/handles.ts'
import type { FocusResult } from '../../tools/open/deps.ts'
import type { SessionToolDeps } from '../../tools/session/deps.ts'
import { sessionTool } from '../../tools/session/session-tool.ts'
import { createLinePolicy, type LinePolicyDeps } from '../commands/line-policy.ts'
import type { OpeningAsk } from '../open/deps.ts'
import { agentPresent, ghUser } from './agent-lookups.ts'
import { createPasteToTerminal } from './paste-to-terminal.ts'
import { createShellWork } from './shell-work.ts'

interface LiveSessionsDeps {
  findFolder: SessionToolDeps['projectByName']
  os: Platform['os']
  log: LinePolicyDeps['log']
  handles: Handles
  agentWork: Pick<
    AgentWork,
    'devServerPlaces' | 'handOff' | 'typeIntoAgent' | 'sendProjectFollowUp' | 'windows'
  >
  agentSessions(): readonly AgentSession[]
  terminals: Terminals
  apps: Pick<Apps, 'getFrontmostAppInfo'>
  input: Pick<Input, 'pasteText' | 'pressKeyComboOpen'>
  toolchain: Toolchain
  commandPolicy: CommandPolicy
  isBlockedPath(path: string): boolean
  folders: SessionToolDeps['folders']
  sessionText(handle: SessionHandle): Promise<string | null>
  openingAsk(askId: string): OpeningAsk
  intendedRaise(): void
  focus(handle: SessionHandle): Promise<FocusResult>
}

type TabReads = Pick<
  SessionToolDeps,
  'readTty' | 'tabIdle' | 'tabExit' | 'hasKeyboard' | 'shellCheck' | 'agentSetup'
>

const macReads = (terminals: Terminals): TabReads => ({
  readTty: (tty, app) => terminals.sessionText({ tty, app }),
  tabIdle: async (tty) => (await terminals.ttyForegroundState(tty)) === 'idle',
  hasKeyboard: (tty, agent) => hasKeyboard(terminals.processes, tty, agent),
})

const windowsReads = ({ tabs, hasKeyboard, agentSetup }: WindowsWork): TabReads => ({
  readTty: tabs.text,
  tabIdle: async (tty) => (await tabs.exitCode(tty)) !== null,
  tabExit: tabs.exitCode,
  hasKeyboard,
  shellCheck: powershellMismatch,
  agentSetup,
})

/** The session tool, connected to this computer. */
export function liveSessionTool(deps: LiveSessionsDeps): LoopTool {
  const { os, terminals, toolchain, agentWork } = deps
  const system = os.name
  const judgeLine = createLinePolicy(deps)
  const runGh = createRunGh({ os, toolchain, env: process.env })
  const { handOff, typeIntoAgent, windows } = agentWork

  return sessionTool(
    {
      system,
      home: os.homeFolder,
      work: (askId) =>
        createShellWork(
          {
            system,
            terminals,
            judgeLine,
            handOff,
            windowsTabs: windows?.tabs,
            intendedRaise: deps.intendedRaise,
          },
          deps.openingAsk(askId),
        ),
      isBlockedPath: deps.isBlockedPath,
      folders: deps.folders,
      projectByName: deps.findFolder,
      ...(windows ? windowsReads(windows) : macReads(terminals)),
      readText: deps.sessionText,
      serverIn: (folder) => agentWork.devServerPlaces().find(({ cwd }) => cwd === folder)?.url,
      serving: isServing,
      pasteToTerminal: createPasteToTerminal(terminals, deps.apps, deps.input),
      typeIntoAgent,
      async sendFollowUp(sessionId, text) {
        const session = deps.agentSessions().find((each) => each.sessionId === sessionId)
        if (!session) throw new Error('This session has ended; nothing was sent.')
        await agentWork.sendProjectFollowUp(session, text)
      },
      focus: deps.focus,
      briefPolicy: deps.commandPolicy.classifyText,
      agentPresent: (agent) => agentPresent(toolchain, agent),
      ghUser: () => ghUser(runGh),
      sleep: sleepAbortable,
    },
    deps.handles,
  )
}
