import type { AgentSession } from '../../../shared/coding/live-work.ts'
import type { WorkTerminal } from '../../../shared/coding/work-context.ts'
import { createClaudeReader } from '../../desktop/terminals/agent-files/claude/reader.ts'
import { type AgentProcesses, agentProcKind, type ProcessTable } from './agent-processes.ts'
import { createClaudeSessions, MAX_SESSIONS } from './claude-sessions.ts'
import { createCodexSessions } from './codex-sessions.ts'
import { settleWithProcesses } from './settle.ts'

/** Working agents change their transcripts every second, and listing all processes is the dearest part of a scan. */
const TABLE_MAX_AGE_MS = 4000

interface ScanDeps {
  home: string
  processes: AgentProcesses
  terminals(): Promise<readonly WorkTerminal[]>
  /** The user keeps Jarn out of this folder. */
  isBlockedPath(path: string): boolean
  /** Receives each text that is read from a transcript. */
  onText?(text: string, file: string): void
}

function isAlive(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

/** Returns the scan for the coding agents' sessions. It lists the newest first, and rejects when a part fails. */
export function createSessionScan({ home, processes, terminals, isBlockedPath, onText }: ScanDeps) {
  const scanClaudeSessions = createClaudeSessions(home, createClaudeReader(onText))
  const { scanCodexSessions, codexRolloutFilesFor } = createCodexSessions(home, onText)
  /** The latest process of each Claude Code session. One that exits removes its file. */
  const pids = new Map<string, number>()
  let listed: { procs: ProcessTable; claudePids: string; at: number } | undefined

  async function listProcesses(claudePids: string): Promise<ProcessTable | null> {
    const at = Date.now()
    const procs = await processes.readProcTable()
    listed = procs ? { procs, claudePids, at } : undefined
    return procs
  }

  /** The last list, while it is recent and no Claude Code process has started or exited since. */
  function recentProcesses(claudePids: string): ProcessTable | undefined {
    if (listed?.claudePids !== claudePids || Date.now() - listed.at >= TABLE_MAX_AGE_MS) return undefined
    const { procs } = listed
    return [...pids.values()].every((pid) => procs.has(pid) === isAlive(pid)) ? procs : undefined
  }

  return async function scan(): Promise<AgentSession[]> {
    const readingShells = terminals().catch(() => [])
    // Read before the transcripts: a status that is older than the last row is recognised.
    const claude = await processes.claudeProcesses()
    const claudePids = [...(claude?.values() ?? [])].map(({ pid }) => pid).join()
    const recent = recentProcesses(claudePids)
    const [shells, known] = await Promise.all([readingShells, recent ?? listProcesses(claudePids)])
    // After a crash the file of the process stays, with its last status.
    const isRunning = (pid: number) => (known ? known.has(pid) : isAlive(pid))
    const running = [...(claude ?? [])].filter(([, { pid }]) => isRunning(pid))
    for (const [sessionId, { pid }] of running) pids.set(sessionId, pid)
    const exited = [...pids].filter(([, pid]) => !isRunning(pid)).map(([sessionId]) => sessionId)
    const [claudeSessions, codexSessions] = await Promise.all([
      scanClaudeSessions(shells, new Map(running), new Set(exited)),
      scanCodexSessions(shells),
    ])
    // Codex has no registry that would show a new process.
    const procs = recent && codexSessions.length > 0 ? await listProcesses(claudePids) : known
    const codexRuns = [...(procs?.values() ?? [])].some(({ args }) => agentProcKind(args) === 'codex')
    const rollouts = codexRolloutFilesFor(codexSessions.map(({ sessionId }) => sessionId))
    const codexHolders = codexRuns ? await processes.codexHolders(rollouts) : new Map<string, number>()
    const settled = settleWithProcesses([...claudeSessions, ...codexSessions], {
      procs,
      claude,
      codexHolders,
      selfPid: process.pid,
      now: Date.now(),
    })
    return settled
      .filter(({ projectPath }) => !isBlockedPath(projectPath))
      .sort((one, other) => other.updatedAt - one.updatedAt)
      .slice(0, MAX_SESSIONS)
  }
}
