/*
 * Gathers what the user is working on, from recent Claude Code sessions and open terminals, and
 * caches it. `gatherWorkContext` reads its sources at the same time, leaves out blocked folders
 * and derives the linked projects and the summary from what remains. `createWorkContextCache`
 * wraps such a read, shares it among callers and limits how long each of them waits.
 */
import { basename } from 'node:path'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import type { ActiveWorkContext, RecentClaudeSession } from '../../../../shared/coding/work-context.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import type { FolderReader } from '../../folder-reader.ts'
import type { ProcessReaders } from '../processes.ts'
import type { TerminalShell } from '../tabs/terminal-shells.ts'
import { folderFacts, linkedSupabaseProjects } from './folder-facts.ts'
import { buildSummary } from './summary.ts'
import { recentTranscripts } from './transcripts.ts'
import { uniqueWorkTerminals, workTerminals } from './work-terminals.ts'

const CACHE_MS = 15_000
const TOTAL_BUDGET_MS = 1500
const FRESH_BUDGET_MS = 3000

type System = Pick<OperatingSystem, 'name' | 'homeFolder' | 'run'>

const emptyContext = (): ActiveWorkContext => ({
  sessions: [],
  terminals: [],
  claudeCliCount: 0,
  supabaseProjects: [],
  summary: '',
})

async function claudeSessions(os: System, folders: FolderReader): Promise<RecentClaudeSession[]> {
  const now = Date.now()
  // The map holds promises, not results, so two sessions in one folder share a single read even
  // while it runs.
  const factsByPath = new Map<string, ReturnType<typeof folderFacts>>()
  const transcripts = await recentTranscripts(os.homeFolder, now)
  return Promise.all(
    transcripts
      .filter(({ projectPath }) => !folders.isBlocked(projectPath))
      .map(async ({ projectPath, topic, modifiedAt }) => {
        const facts = factsByPath.get(projectPath) ?? folderFacts(folders, projectPath)
        factsByPath.set(projectPath, facts)
        // An age of 150 seconds gives 2, and one under a minute gives 0, which reads "just now". A
        // file changed after `now` was taken would give a negative number, hence the lower bound.
        const minutes = Math.max(0, Math.floor((now - modifiedAt) / 60_000))
        return {
          projectPath,
          projectName: basename(projectPath) || projectPath,
          lastActiveMins: minutes,
          lastActiveAgo: minutes === 0 ? 'just now' : `${minutes} min ago`,
          recentTopic: topic,
          ...(await facts),
        }
      }),
  )
}

export async function gatherWorkContext(
  os: System,
  processes: Pick<ProcessReaders, 'count'>,
  terminalShells: () => Promise<readonly TerminalShell[]>,
  reader: FolderReader,
): Promise<ActiveWorkContext> {
  // Only a failure to read the sessions is absorbed. A rejection from either of the other two
  // fails the whole gathering.
  const [sessions, shells, claudeCliCount] = await Promise.all([
    claudeSessions(os, reader).catch(() => []),
    terminalShells(),
    processes.count('claude'),
  ])
  const tabs = workTerminals(shells.filter(({ cwd }) => !reader.isBlocked(cwd)))
  const terminals = uniqueWorkTerminals(tabs, os.homeFolder)
  // The sessions' folders come first because `linkedSupabaseProjects` keeps only the first ones of
  // a long list.
  const folders = [...sessions.map(({ projectPath }) => projectPath), ...terminals.map(({ cwd }) => cwd)]
  return {
    sessions,
    terminals,
    claudeCliCount,
    supabaseProjects: await linkedSupabaseProjects(reader, folders),
    summary: buildSummary(sessions, tabs, os.homeFolder),
  }
}

/** Caches the context. A caller whose wait runs out gets the last one, and the read goes on to fill the cache. */
export function createWorkContextCache(gather: () => Promise<ActiveWorkContext>) {
  let cached: { at: number; context: ActiveWorkContext } | undefined
  /** Keyed by `fresh`: a fresh caller must not join a read that began before the change that it wants to see. */
  const inFlight = new Map<boolean, Promise<ActiveWorkContext>>()

  async function startGather(fresh: boolean): Promise<ActiveWorkContext> {
    // The entry is removed on failure too, so a later call can start again, and the last good
    // context stays cached.
    const context = await gather().finally(() => inFlight.delete(fresh))
    cached = { at: Date.now(), context }
    return context
  }

  return async function getActiveWorkContext({ fresh = false } = {}): Promise<ActiveWorkContext> {
    // A fresh read that runs already is newer than the cache.
    const isFresh = fresh || inFlight.has(true)
    if (!isFresh && cached && Date.now() - cached.at < CACHE_MS) return cached.context
    // Nothing is awaited between this check and the new entry, so two calls of the same kind
    // cannot both start a read.
    if (!inFlight.has(isFresh)) inFlight.set(isFresh, startGather(isFresh))
    // The caller's own wish sets the wait: an ordinary caller that joins a fresh read still waits
    // 1500 ms at most.
    const budget = fresh ? FRESH_BUDGET_MS : TOTAL_BUDGET_MS
    return (await settledWithin(inFlight.get(isFresh), budget, null)) ?? cached?.context ?? emptyContext()
  }
}
