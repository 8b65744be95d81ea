/*
 * Combines the dev servers that agents report in their transcripts with the places found listening
 * on this computer, and gives the result to the pages, to background workers and to asks. New
 * transcript text passes through the detector into the registry, which is read again for each
 * list. A poll and changes of the agent sessions push the lists to the island, but only when they
 * differ from the last ones sent. The handlers, the observers and the poll begin when the
 * lifecycle starts.
 */
import { existsSync } from 'node:fs'
import { z } from 'zod'
import type { Platform } from '../../platform/platform.ts'
import type { LiveDevServer, RunningTool } from '../../shared/coding/live-work.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { LoopPlace } from '../../shared/loop/request.ts'
import type { Terminals } from '../desktop/terminals/install.ts'
import { createRunGit } from '../desktop/toolchain/git/run-git.ts'
import type { Toolchain } from '../desktop/toolchain/toolchain.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import { TASK_PAGES } from '../ipc/own-pages.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import { createPoll, isAway } from '../lifecycle/poll.ts'
import { workingProjectDir } from '../projects/signals/working-folder.ts'
import { protectedFolderOf } from '../safety/blocked-folders/guarded-folders.ts'
import type { Surfaces } from '../surfaces/install.ts'
import type { AgentWork } from './agent-work.ts'
import { createDevServerDetector } from './dev-servers/detector.ts'
import { createDevServerRegistry, devServerPromptLine } from './dev-servers/registry.ts'
import { createLiveSiteIconResolver } from './dev-servers/site-icon/site-icons.ts'
import { parseTrackedChanges } from './project-changes.ts'
import { deriveRunningTools } from './running-tools/running-tools.ts'
import type { AgentSessions } from './sessions/install.ts'

const REFRESH_MS = 3000
const ADDRESS_MAX = 2048
/**
 * The word boundaries let "locally" and "previews" match, but not "localize" or "previewed".
 */
const LOCAL_SITE = /\b(?:localhost|dev(?:elopment)? servers?|previews?|local(?:ly)?|127\.0\.0\.1)\b/i

interface LiveListsDeps {
  platform: Pick<Platform, 'os' | 'messages' | 'power'>
  lifecycle: Lifecycle
  surfaces: Pick<Surfaces, 'getIslandWindow'>
  terminals: Pick<Terminals, 'getActiveWorkContext'>
  toolchain: Toolchain
  coding: Pick<AgentSessions, 'liveAgentSessions' | 'onAgentSessions' | 'registerTranscriptObserver'>
  agentWork: Pick<AgentWork, 'devServerPlaces' | 'hasHandedOffLately' | 'readDevServers'>
}

const portOf = ({ url }: { url: string }) => new URL(url).port

/** Shows the island which dev servers and tools run on this computer. */
export function installLiveLists(deps: LiveListsDeps) {
  const { platform, lifecycle, surfaces, terminals, coding, agentWork } = deps
  const { os, messages } = platform
  const { background } = IPC_DOMAIN
  const registry = createDevServerRegistry()
  const siteIcon = createLiveSiteIconResolver()
  const runGit = createRunGit({ os, toolchain: deps.toolchain })
  // The last lists sent, as JSON text together with the id of the window that got them.
  let sent = ''
  // The result of the latest finished reading, kept for devServerPlaces, which can't wait for a
  // new one.
  let lastStarted: LiveDevServer[] = []

  const ingest = createDevServerDetector({
    isTaskActive: agentWork.hasHandedOffLately,
    // The system may ask the user before it lets Jarn look into a guarded folder.
    projectNear: (text, position) =>
      workingProjectDir(os, text, position, (path) => !protectedFolderOf(os, path) && existsSync(path)),
    onReady({ url, port, projectPath, transcriptFile }, isTaskBacked) {
      // Both agents name a transcript after its session.
      const sessionId = coding
        .liveAgentSessions()
        .find((session) => transcriptFile.includes(session.sessionId))?.sessionId
      // The server must be in the registry before the push below reads the list. The sessionId
      // stays undefined when no live session has its id in the transcript's name.
      registry.noteDevServerReady({ url, port, sessionId, projectPath })
      if (isTaskBacked)
        emitDomainEvent(surfaces.getIslandWindow(), background, 'jarn:devServerReady', { url, port })
      void pushDevServers()
    },
  })

  /** Those that coding agents have started. */
  async function startedServers(): Promise<LiveDevServer[]> {
    // The servers are matched to sessions and places first, so that the list read next can carry
    // their projects.
    registry.attributeDevServers(coding.liveAgentSessions(), agentWork.devServerPlaces())
    const live = await registry.listLiveDevServers()
    lastStarted = live.map(({ url, projectName, projectPath }) => ({
      url,
      ...(projectPath && { projectName, projectPath }),
    }))
    return lastStarted
  }

  /** Those, and what else listens on this computer. */
  async function devServers(): Promise<LiveDevServer[]> {
    const started = await startedServers()
    const ports = new Set(started.map(portOf))
    // A started server wins over a listening place on its port. With 5173 started, and 5173 and
    // 3000 listening, only 3000 is added.
    const listening = agentWork.devServerPlaces().filter((place) => !ports.has(portOf(place)))
    return [
      ...started,
      ...listening.map(({ url, cwd }) => ({ url, projectName: os.path.basename(cwd), projectPath: cwd })),
    ]
  }

  // The whole address must match, so a trailing slash that the list doesn't have makes the answer
  // false.
  const isListed = async (url: string) => (await devServers()).some((server) => server.url === url)

  const runningTools = async (): Promise<RunningTool[]> =>
    deriveRunningTools(
      (await terminals.getActiveWorkContext()).terminals,
      agentWork.devServerPlaces(),
      os.path,
    )

  async function pushDevServers(): Promise<void> {
    const island = surfaces.getIslandWindow()
    // A hidden island gets nothing and sent stays as it is, so the first push after it shows again
    // still brings what has changed.
    if (!island || island.isDestroyed() || !island.isVisible()) return
    const [servers, tools] = await Promise.all([startedServers(), runningTools()])
    // The window id is part of the text, so a newly made island gets the lists even when they are
    // the same.
    const now = JSON.stringify([island.id, servers, tools])
    // The window can have been closed while the two readings ran, so it is checked again.
    if (now === sent || island.isDestroyed()) return
    emitDomainEvent(island, background, 'jarn:devServers', servers)
    emitDomainEvent(island, background, 'running-tools:update', tools)
    // Set only after both events went out. If sending throws, the next push tries again.
    sent = now
  }

  // Each reading starts processes, and nobody looks at the island while the user is away.
  const refreshes = createPoll(
    () => (isAway(platform.power) ? Number.POSITIVE_INFINITY : REFRESH_MS),
    () => void pushDevServers().catch(() => {}),
  )

  lifecycle.onStart('coding lists', () => {
    const ipc = createDomainIpcShim(messages, background)
    ipc.handle('jarn:devServers:list', { callers: TASK_PAGES }, devServers)
    ipc.handle(
      'jarn:devServers:open',
      { callers: TASK_PAGES, args: [z.string().max(ADDRESS_MAX)] },
      async (_event, url) => {
        // A page can open only an address that is on the list at this moment, not one of its own
        // making.
        const listed = await isListed(url)
        if (listed) await os.openAddress(url)
        return listed
      },
    )
    ipc.handle(
      'jarn:liveSiteIcon',
      { callers: TASK_PAGES, args: [z.string().max(ADDRESS_MAX)] },
      async (_event, url) => ((await isListed(url)) ? siteIcon(url) : null),
    )
    ipc.handle(
      'jarn:projectChanges:get',
      { callers: TASK_PAGES, args: [z.string().max(200)] },
      async (_event, sessionId) => {
        // The page names a session and the folder comes from that session, so git can't be run in
        // a folder that the page chooses.
        const session = coding.liveAgentSessions().find((each) => each.sessionId === sessionId)
        if (!session) throw new Error('This session has ended.')
        // The diff against HEAD holds staged and unstaged changes, but no untracked files. With
        // -z, git separates the entries by NUL and leaves unusual file names unquoted.
        return parseTrackedChanges(await runGit(session.projectPath, ['diff', '--numstat', '-z', 'HEAD']))
      },
    )
    coding.registerTranscriptObserver((text, file) => void ingest(text, file))
    coding.onAgentSessions(() => void pushDevServers().catch(() => {}))
    refreshes.start()
  })
  lifecycle.onCleanUp('will-quit', 'coding lists', refreshes.stop)

  return {
    /** What a background worker is told of the dev servers, when its goal may concern one. */
    async devServerNote(goal: string): Promise<string> {
      // A goal that names nothing local gets an empty note, and no reading is started for it.
      if (!LOCAL_SITE.test(goal)) return ''
      // The last reading may be hours old when the task comes from the phone.
      await agentWork.readDevServers().catch(() => {})
      return devServerPromptLine(await devServers())
    },

    /** The dev servers as places that an ask can open, as they were last read. */
    devServerPlaces(): LoopPlace[] {
      // The answer below doesn't wait for this reading. It serves the next call.
      void startedServers().catch(() => {})
      const listening = agentWork.devServerPlaces()
      // Here the listening place wins over a started server on the same port, the other way round
      // than in devServers.
      const others = lastStarted.filter(
        ({ url }) => !listening.some((place) => portOf(place) === portOf({ url })),
      )
      return [
        ...listening.map(({ name, url, from }) => ({ name, url, from })),
        ...others.map(({ url, projectName = url }) => ({
          name: `${projectName} (running dev server)`,
          url,
          from: 'site' as const,
        })),
      ]
    },
  }
}
