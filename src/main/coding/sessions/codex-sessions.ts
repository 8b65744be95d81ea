/*
 * Lists the Codex sessions that were written recently, or that an open terminal probably still
 * shows. A scan gathers paths from its cache and the day folders, drops the files that do not
 * qualify, and reads the newest one after another, since each choice depends on the sessions
 * already taken. The cache holds the last parse of each file, and codexRolloutFilesFor answers
 * from it alone, so it knows only what a scan has read.
 */
import { join } from 'node:path'
import type { AgentSession } from '../../../shared/coding/live-work.ts'
import type { WorkTerminal } from '../../../shared/coding/work-context.ts'
import { isWithin } from '../../../shared/util/is-within.ts'
import { parseRollout, windows } from '../../desktop/terminals/agent-files/codex/rollout.ts'
import { codexHome, rolloutDays } from '../../desktop/terminals/agent-files/codex/rollout-files.ts'
import { codingAgentOfCommand, normalFolder } from '../../desktop/terminals/host-terminal.ts'
import { statusOf } from '../../storage/read-files.ts'
import { hostAppOf } from './host-app.ts'

const LIVE_MS = 15 * 60_000
const SILENT_MS = 10 * 60_000
/**
 * A file's time may lie this far ahead of the scan's clock before the file is ruled out.
 */
const CLOCK_SKEW_MS = 60_000
const PARSED_MAX = 32
const LISTED_MAX = 8
const CACHE_MAX = 64

interface Rollout {
  mtimeMs: number
  size: number
  session: AgentSession | null
}

/** Whether one folder lies in the other. */
function areRelated(one: string, other: string): boolean {
  const [a, b] = [normalFolder(one), normalFolder(other)]
  return isWithin(a, b) || isWithin(b, a)
}

/** Finds the sessions of Codex by their rollouts. It reads only those that have changed. */
export function createCodexSessions(home: string, onText: (text: string, file: string) => void = () => {}) {
  const cache = new Map<string, Rollout>()

  async function read(file: string, { mtimeMs, size }: { mtimeMs: number; size: number }) {
    const known = cache.get(file)
    if (known?.mtimeMs === mtimeMs && known.size === size) return known.session
    const text = await windows(file, size)
    // Reached only for a new or changed file, so a listener does not get the text of an unchanged
    // one again.
    onText(text.tail || text.head, file)
    // The parse also receives the session last read from this file, so the old entry has to stay
    // in the cache until here.
    const session = parseRollout(text, mtimeMs, known?.session ?? undefined)
    cache.set(file, { mtimeMs, size, session })
    return session
  }

  async function scanCodexSessions(
    terminals: readonly WorkTerminal[],
    { root = join(codexHome(home), 'sessions'), now = Date.now() } = {},
  ): Promise<AgentSession[]> {
    const codexFolders = terminals
      .filter(({ command }) => codingAgentOfCommand(command) === 'codex')
      .map(({ cwd }) => cwd)
    // Only cached paths under this root count, as the root can differ between calls. The set keeps
    // a path that is also in a day folder from being read twice.
    const paths = new Set([...cache.keys()].filter((path) => path.startsWith(root)))
    for await (const day of rolloutDays(root)) for (const path of day) paths.add(path)

    const files = await Promise.all(
      [...paths].map(async (path) => {
        const status = await statusOf(path)
        const age = now - (status?.mtimeMs ?? 0)
        // While a Codex terminal is open, files of any age pass, because it may show an old
        // session; the loop below then decides.
        if (status?.isFile() && age >= -CLOCK_SKEW_MS && (age <= LIVE_MS || codexFolders.length > 0))
          return [{ path, mtimeMs: status.mtimeMs, size: status.size }]
        cache.delete(path)
        return []
      }),
    )
    const newest = files.flat().sort((one, other) => other.mtimeMs - one.mtimeMs)

    const sessions: AgentSession[] = []
    for (const { path, ...status } of newest.slice(0, PARSED_MAX)) {
      const session = await read(path, status)
      // The newest file comes first, so of two rollouts with the same session id the older is
      // skipped.
      if (!session || sessions.some(({ sessionId }) => sessionId === session.sessionId)) continue
      const { projectPath } = session
      const isOld = now - status.mtimeMs > LIVE_MS
      // A session last written 2 hours ago in /code/api stays if a Codex terminal stands in /code,
      // unless a newer session of /code/api is already listed.
      const isOpen =
        codexFolders.some((cwd) => areRelated(cwd, projectPath)) &&
        !sessions.some((newer) => newer.projectPath === projectPath)
      if (isOld && !isOpen) continue
      // A session that claims to work but last wrote 12 minutes ago is listed as done. The change
      // goes into a copy, so the cached session keeps its own state.
      const isSilent = session.state === 'working' && now - status.mtimeMs > SILENT_MS
      sessions.push({
        ...session,
        hostApp: hostAppOf(session, terminals),
        ...(isSilent && { state: 'done', currentTool: '' }),
      })
    }
    // A Map runs in order of first insertion, and setting a known key does not move it. The paths
    // added first therefore go first, even if they were read again since.
    for (const path of cache.keys()) {
      if (cache.size <= CACHE_MAX) break
      cache.delete(path)
    }
    return sessions.slice(0, LISTED_MAX)
  }

  /** The newest rollout of each of these sessions. */
  function codexRolloutFilesFor(sessionIds: readonly string[]): Map<string, string> {
    const files = [...cache]
      .filter(([, { session }]) => session && sessionIds.includes(session.sessionId))
      .sort(([, one], [, other]) => one.mtimeMs - other.mtimeMs)
    // The files are sorted oldest first because the later entry of a repeated key wins, which
    // leaves the newest rollout.
    return new Map(files.map(([path, { session }]) => [session!.sessionId, path]))
  }

  return { scanCodexSessions, codexRolloutFilesFor }
}
