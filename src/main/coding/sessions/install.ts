import { join } from 'node:path'
import type { Platform } from '../../../platform/platform.ts'
import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { runSteps } from '../../../shared/util/run-steps.ts'
import { listWords } from '../../../shared/util/words.ts'
import { isTerminalApp } from '../../../shared/workspaces/terminals.ts'
import type { CallAsUser } from '../../backend/call-as-user.ts'
import type { Apps } from '../../desktop/apps/install.ts'
import { claudeHome, claudeProjectsRoot } from '../../desktop/terminals/agent-files/claude/project-folders.ts'
import { codexHome } from '../../desktop/terminals/agent-files/codex/rollout-files.ts'
import type { Terminals } from '../../desktop/terminals/install.ts'
import { registerDomainOp } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import { perAccount } from '../../lifecycle/kept.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { TaskMailbox } from '../../mailbox/task-mailbox.ts'
import type { BlockedFolders } from '../../safety/blocked-folders/blocked-folders.ts'
import type { Surfaces } from '../../surfaces/install.ts'
import { createRelayToSurfaces } from '../../surfaces/relay-to-surfaces.ts'
import { createAgentProcesses } from './agent-processes.ts'
import { type SeenStates, sessionAttentionTransitions } from './attention.ts'
import { createCodingHistory } from './history/for-model.ts'
import { createLateSummons } from './late-summons.ts'
import { syncSessionMailbox } from './mailbox-mirror.ts'
import { createNameFetcher } from './names/fetch-name.ts'
import { createSessionNamer, type SessionNamer } from './names/namer.ts'
import { createSessionScan } from './scan.ts'
import { createSessionWatch } from './watch.ts'

interface AgentSessionsDeps {
  platform: Pick<Platform, 'messages' | 'os' | 'power'>
  lifecycle: Lifecycle
  apps: Pick<Apps, 'getFrontmostAppInfo'>
  blockedFolders: Pick<BlockedFolders, 'isBlockedPath'>
  terminals: Pick<Terminals, 'getActiveWorkContext'>
  mailbox: TaskMailbox
  surfaces: Pick<Surfaces, 'getCharacterWindow' | 'getIslandWindow' | 'summonIslandForAttention'>
  callAsUser: CallAsUser
  /** The sessions whose end of a turn is answered otherwise, so that they don't call for attention. */
  attentionClaims(sessionIds: readonly string[]): Promise<ReadonlySet<string>>
}

export type AgentSessions = ReturnType<typeof installAgentSessions>

/** The coding agents that run in the user's terminals: what they do, and which of them needs the user. */
export function installAgentSessions(deps: AgentSessionsDeps) {
  const { platform, lifecycle, apps, terminals, mailbox, surfaces } = deps
  const { os, messages } = platform
  const home = os.homeFolder
  const changes = createListeners<[AgentSession[], readonly string[]]>('coding-agent sessions')
  const texts = createListeners<[text: string, file: string]>('transcript text')
  const relayToSurfaces = createRelayToSurfaces(surfaces)
  let states: SeenStates = new Map()

  const scan = createSessionScan({
    home,
    processes: createAgentProcesses(os),
    terminals: async () => (await terminals.getActiveWorkContext()).terminals,
    isBlockedPath: deps.blockedFolders.isBlockedPath,
    onText: texts.emit,
  })
  const watch = createSessionWatch({
    power: platform.power,
    roots: [
      claudeProjectsRoot(home),
      // Claude Code notes here that it waits for a permission.
      join(claudeHome(home), 'sessions'),
      join(codexHome(home), 'sessions'),
    ],
    scan,
    onChange,
  })
  const fetchName = createNameFetcher(deps.callAsUser)
  const namer: SessionNamer = perAccount(
    lifecycle.keepApart('sessionNames', { memory: () => namer.erase() }),
    (cachePath) => createSessionNamer({ cachePath, fetchName, onNamed: push }),
  )

  function push(): void {
    relayToSurfaces('jarn:agentSessions', namer.withTitles(watch.sessions()))
  }

  const reasonOf = (sessions: readonly AgentSession[]) =>
    listWords(sessions.map(({ projectName, sessionId }) => projectName || sessionId))

  const isInTerminal = async () => isTerminalApp((await apps.getFrontmostAppInfo({ quiet: true })).name)

  function summon(sessions: readonly AgentSession[]): void {
    const ids = sessions.map(({ sessionId }) => sessionId)
    surfaces.summonIslandForAttention(reasonOf(sessions), Date.now(), ids)
  }

  const late = createLateSummons({ sessions: watch.sessions, isInTerminal, summon })

  async function routeAttentionSummon(newly: readonly AgentSession[]): Promise<void> {
    // The change that brought them is still being reported.
    await Promise.resolve()
    const claims = await deps.attentionClaims(newly.map(({ sessionId }) => sessionId)).catch(() => new Set())
    const claimed = newly.filter(({ sessionId }) => claims.has(sessionId))
    const sessions = newly.filter((session) => !claimed.includes(session))
    if (claimed.length > 0)
      console.log(`[jarn-setup-steps] "${reasonOf(claimed)}" replaced by the setup offer for the same turn`)
    if (sessions.length === 0) return
    if (!(await isInTerminal())) {
      summon(sessions)
      return
    }
    console.log(`[jarn-island] attention summon held (the user is in a terminal): ${reasonOf(sessions)}`)
    late.hold(sessions)
  }

  function onChange(sessions: AgentSession[]): void {
    const { ids, next, current } = sessionAttentionTransitions(states, sessions)
    states = next
    const newly = sessions.filter(({ sessionId }) => ids.includes(sessionId))
    const needing = newly.filter(({ hostedByJarn }) => !hostedByJarn)
    // The task of an agent that Jarn runs reports its end, but cannot see that the agent asks something.
    const calling = newly.filter(({ hostedByJarn, state }) => !hostedByJarn || state === 'awaiting_input')
    const needingIds = needing.map(({ sessionId }) => sessionId)
    // The pages look next at what the agent has changed, which the last reading may not have.
    if (needing.some(({ state }) => state === 'done')) void terminals.getActiveWorkContext({ fresh: true })
    runSteps(
      'a change of the coding-agent sessions',
      () => syncSessionMailbox(mailbox, current),
      push,
      () => calling.length > 0 && routeAttentionSummon(calling),
      () => changes.emit(current, needingIds),
      () => namer.observe(sessions),
    )
  }

  lifecycle.onStart('agent sessions', async () => {
    const { background } = IPC_DOMAIN
    registerDomainOp(messages, background, 'jarn:getAgentSessions', { callers: TASK_PAGES }, getAgentSessions)
    watch.start()
  })
  lifecycle.onCleanUp('will-quit', 'agent sessions', () => {
    watch.stop()
    late.stop()
  })

  const getAgentSessions = async () => namer.withTitles(await watch.refresh())

  return {
    /** Scans now, or joins the scan that runs. The newest come first. It never rejects. */
    getAgentSessions,
    /** The list of the last scan. */
    liveAgentSessions: () => namer.withTitles(watch.sessions()),
    /** Calls back with each changed list, and with the ids of the sessions that newly need the user. */
    onAgentSessions: changes.add,
    /** Calls back with each text that is read from a transcript, which is untrusted. */
    registerTranscriptObserver: texts.add,
    history: createCodingHistory(home, deps.blockedFolders.isBlockedPath),
  }
}
