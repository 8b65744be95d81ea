import { sleepAbortable } from '../../../../shared/util/sleep-abortable.ts'
import { isServing } from '../../../coding/dev-servers/probe.ts'
import { hasKeyboard } from '../../../coding/session-work/typing.ts'
import { powershellMismatch } from '../../../coding/windows/shell-check.ts'
import type { WindowsWork } from '../../../coding/windows/work.ts'
import type { Terminals } from '../../../desktop/terminals/install.ts'
import { commandName } from '../../../desktop/terminals/processes.ts'
import { foregroundOf } from '../../../desktop/terminals/tabs/foreground.ts'
import { createRunGh } from '../../../desktop/toolchain/github/run-gh.ts'
import { runningPrograms } from '../../../tasks/processes/running-programs.ts'
import type { LoopTool } from '../../loop/tool-contract.ts'
import type { Handles, SessionHandle } from '../../names/handles.ts'
import { focusHandle } from '../../tools/open/focus-handle.ts'
import type { SessionToolDeps } from '../../tools/session/deps.ts'
import { sessionTool } from '../../tools/session/session-tool.ts'
import type { AgentDeps } from '../agent-deps.ts'
import { createLinePolicy, type LinePolicyDeps } from '../commands/line-policy.ts'
import type { Opener } from '../open/opener.ts'
import { agentPresent, ghUser } from './agent-lookups.ts'
import { createPasteToTerminal } from './paste-to-terminal.ts'
import { createShellWork } from './shell-work.ts'

type SessionAreas = Pick<
  AgentDeps,
  | 'platform'
  | 'agentWork'
  | 'coding'
  | 'terminals'
  | 'apps'
  | 'input'
  | 'toolchain'
  | 'commandPolicy'
  | 'blockedFolders'
  | 'folders'
>

interface SessionParts {
  log: LinePolicyDeps['log']
  handles: Handles
  opener: Opener
  findFolder: SessionToolDeps['projectByName']
  sessionText(handle: SessionHandle): Promise<string | null>
}

type TabReads = Pick<
  SessionToolDeps,
  'readTty' | 'tabIdle' | 'programIn' | 'interrupt' | 'tabExit' | 'hasKeyboard' | 'shellCheck' | 'agentSetup'
>

const macReads = (terminals: Terminals): TabReads => ({
  readTty: (tty, app) => terminals.sessionText({ tty, app }),
  tabIdle: async (tty) => (await terminals.ttyForegroundState(tty)) === 'idle',
  async programIn(tty) {
    const foreground = foregroundOf(await terminals.processes.onTty(tty.replace('/dev/', '')))
    return foreground ? commandName(foreground.leader.comm) : ''
  },
  interrupt: (tty, app) => terminals.ttyIo.type(tty, '\x03', app),
  hasKeyboard: (tty, agent) => hasKeyboard(terminals.processes, tty, agent),
})

const windowsReads = ({ tabs, hasKeyboard, agentSetup }: WindowsWork): TabReads => ({
  readTty: tabs.text,
  tabIdle: async (tty) => (await tabs.exitCode(tty)) !== null,
  tabExit: tabs.exitCode,
  programIn: async () => '',
  interrupt: async () => false,
  hasKeyboard,
  shellCheck: powershellMismatch,
  agentSetup,
})

/** The session tool, connected to this computer. */
export function liveSessionTool(
  areas: SessionAreas,
  { log, handles, opener, findFolder, sessionText }: SessionParts,
): LoopTool {
  const { platform, agentWork, coding, terminals, apps, input, toolchain, commandPolicy } = areas
  const { os } = platform
  const { isBlockedPath } = areas.blockedFolders
  const system = os.name
  const judgeLine = createLinePolicy({ os, commandPolicy, isBlockedPath, log })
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
            programs: () => runningPrograms(os),
            handOff,
            windowsTabs: windows?.tabs,
            intendedRaise: () => apps.focusGuard.intendedRaise(),
          },
          opener.openingAsk(askId),
        ),
      isBlockedPath,
      folders: areas.folders.inBackground,
      projectByName: findFolder,
      ...(windows ? windowsReads(windows) : macReads(terminals)),
      readText: sessionText,
      serverIn: (folder) => agentWork.devServerPlaces().find(({ cwd }) => cwd === folder)?.url,
      serving: isServing,
      pasteToTerminal: createPasteToTerminal(terminals, apps, input),
      typeIntoAgent,
      async sendFollowUp(sessionId, text) {
        const session = coding.liveAgentSessions().find((each) => each.sessionId === sessionId)
        if (!session) throw new Error('This session has ended; nothing was sent.')
        await agentWork.sendProjectFollowUp(session, text)
      },
      focus: (handle) => focusHandle(handle, opener.focusDeps),
      briefPolicy: commandPolicy.classifyText,
      agentPresent: (agent) => agentPresent(toolchain, agent),
      ghUser: () => ghUser(runGh),
      sleep: sleepAbortable,
    },
    handles,
  )
}
