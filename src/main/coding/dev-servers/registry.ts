import { basename } from 'node:path'
import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { setNewest } from '../../../shared/util/set-newest.ts'
import { isServing } from './probe.ts'

const ENTRIES_MAX = 64
const VERDICT_TTL_MS = 4000
const PROMPT_SERVERS_MAX = 4

interface DevServerEntry {
  url: string
  port: number
  readyAt: number
  /** Empty when it is unknown, like the project's name and path. */
  sessionId: string
  projectName: string
  projectPath: string
}

/** Tells a model of the dev servers that answer. Empty when there are none. */
export function devServerPromptLine(servers: readonly { url: string; projectName?: string }[]): string {
  if (servers.length === 0) return ''
  const listed = servers
    .slice(0, PROMPT_SERVERS_MAX)
    .map(({ url, projectName }) => (projectName ? `${projectName} at ${url}` : url))
  return `Local dev servers up right now: ${listed.join(', ')}. They are confirmed running, so open one directly when the user asks about the local site or a preview. Do not run terminal commands to find out what is running.`
}

interface ReadyServer {
  url: string
  port: number
  sessionId?: string
  projectPath?: string
}

/** Whether one of two folders holds the other, or both are the same. */
const areRelated = (a: string, b: string) => `${a}/`.startsWith(`${b}/`) || `${b}/`.startsWith(`${a}/`)

/** The dev servers that were seen ready since the launch, and which of them answer now. */
export function createDevServerRegistry({ probe = isServing, now = Date.now } = {}) {
  const entries = new Map<string, DevServerEntry>()
  const verdicts = new Map<string, { at: number; isUp: Promise<boolean> }>()

  function isUp(url: string): Promise<boolean> {
    const known = verdicts.get(url)
    if (known && now() - known.at < VERDICT_TTL_MS) return known.isUp
    const verdict = { at: now(), isUp: probe(url).catch(() => false) }
    setNewest(verdicts, url, verdict, ENTRIES_MAX)
    return verdict.isUp
  }

  async function listLiveDevServers(): Promise<DevServerEntry[]> {
    const all = [...entries.values()]
    const up = await Promise.all(all.map(({ url }) => isUp(url)))
    return all.filter((_entry, index) => up[index])
  }

  return {
    listLiveDevServers,

    noteDevServerReady({ url, port, sessionId = '', projectPath }: ReadyServer): void {
      const old = entries.get(url)
      const project = projectPath
        ? { projectPath, projectName: basename(projectPath) }
        : { projectPath: old?.projectPath ?? '', projectName: old?.projectName ?? '' }
      const entry = { url, port, readyAt: now(), sessionId: sessionId || old?.sessionId || '', ...project }
      setNewest(entries, url, entry, ENTRIES_MAX)
      verdicts.delete(url)
    },

    /**
     * Names the project of servers whose session is known. A named one keeps its name until a process of another
     * project listens on its port.
     */
    attributeDevServers(
      sessions: readonly AgentSession[],
      listening: readonly { url: string; cwd: string }[] = [],
    ): void {
      for (const entry of entries.values()) {
        const session = sessions.find(({ sessionId }) => sessionId === entry.sessionId)
        if (session && !entry.projectName) {
          entry.projectName = session.projectName
          entry.projectPath = session.projectPath
        }
        const folder = listening.find(({ url }) => Number(new URL(url).port) === entry.port)?.cwd
        if (!folder || !entry.projectPath || areRelated(folder, entry.projectPath)) continue
        Object.assign(entry, { sessionId: '', projectPath: folder, projectName: basename(folder) })
      }
    },
  }
}
