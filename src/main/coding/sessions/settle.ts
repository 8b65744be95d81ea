import type { AgentSession, AgentSubagent } from '../../../shared/coding/live-work.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { agentProcKind, ancestorsOf, type ClaudeProcess, type ProcessTable } from './agent-processes.ts'

const UNOWNED_TTL_MS = 10 * 60_000
const LABEL_CHARS = 60
const COMMAND_COMPARED = 200
/** These processes serve several sessions, which have nothing to do with each other. */
const SHARED_SERVICE = /^\S*(?:claude(?:\.exe)? (?:daemon|bg-pty-host)|codex app-server)\b/

interface Processes {
  /** Null when the processes are not known; every session then stays as it is. */
  procs: ProcessTable | null
  claude: ReadonlyMap<string, ClaudeProcess> | null
  /** By session id. */
  codexHolders: ReadonlyMap<string, number>
  selfPid: number
  now: number
}

function asSubagent(child: AgentSession): AgentSubagent {
  const { title, lastUserAsk, firstUserAsk, projectName } = child
  return {
    agentId: `session-${child.sessionId}`,
    label: oneLine(title || lastUserAsk || firstUserAsk || projectName || 'helper', LABEL_CHARS),
    state: child.state === 'done' ? 'done' : 'working',
    currentTool: child.currentTool,
    startedAt: child.startedAt,
    updatedAt: child.updatedAt,
    toolUseId: '',
  }
}

/** Adds a session that the parent's agent started. */
function fold(parent: AgentSession, child: AgentSession): AgentSession {
  const delegates = parent.state === 'done' && child.state !== 'done'
  return {
    ...parent,
    ...(delegates && { state: 'working' as const, doneSummary: '' }),
    subagents: [asSubagent(child), ...parent.subagents],
    childSessions: (parent.childSessions ?? 0) + 1 + (child.childSessions ?? 0),
    updatedAt: Math.max(parent.updatedAt, child.updatedAt),
  }
}

/** Moves the sessions that another session's agent started into that session. */
function foldChildren(sessions: AgentSession[], procs: ProcessTable): AgentSession[] {
  const argsOf = (pid: number) => procs.get(pid)?.args ?? ''
  function rootOf({ pid = 0 }: AgentSession): number | undefined {
    const line = [pid, ...ancestorsOf(pid, procs)]
    const service = line.findIndex((each) => SHARED_SERVICE.test(argsOf(each)))
    return line.slice(1, service < 0 ? undefined : service).findLast((each) => agentProcKind(argsOf(each)))
  }
  const children = Map.groupBy(
    sessions.filter((session) => rootOf(session) !== undefined),
    rootOf,
  )
  const folded = new Map(sessions.map((session) => [session.sessionId, session]))
  for (const [root, group] of children) {
    const owners = sessions.filter((session) => session.pid === root && rootOf(session) === undefined)
    const [owner] = owners.sort((one, other) => other.updatedAt - one.updatedAt)
    const startOf = ({ startedAt, updatedAt }: AgentSession) => startedAt || updatedAt
    const parent = owner ?? group.toSorted((one, other) => startOf(one) - startOf(other))[0]!
    for (const child of group.filter((each) => each !== parent)) {
      folded.set(parent.sessionId, fold(folded.get(parent.sessionId)!, child))
      folded.delete(child.sessionId)
    }
  }
  return [...folded.values()]
}

/** Codex writes no row when the user approves a command, but the command then runs. */
function withApproval(session: AgentSession, pid: number, procs: ProcessTable): AgentSession {
  const runs = [...procs.values()]
    .filter(({ ppid }) => ppid === pid)
    .map(({ args }) => oneLine(args.replace(/^\S+ -l?c /, ''), COMMAND_COMPARED))
    .some((command) => session.question?.text.includes(command))
  return runs ? { ...session, state: 'working', question: null } : session
}

/** Drops the sessions whose agent has exited, and adds to the others what is known of their process. */
export function settleWithProcesses(
  sessions: readonly AgentSession[],
  { procs, claude, codexHolders, selfPid, now }: Processes,
): AgentSession[] {
  if (!procs) return [...sessions]
  const codexRuns = [...procs.values()].some(({ args }) => agentProcKind(args) === 'codex')
  const kept = sessions.flatMap((session): AgentSession[] => {
    const { agent, sessionId, updatedAt } = session
    const named = agent === 'codex' ? codexHolders.get(sessionId) : claude?.get(sessionId)?.pid
    if (named !== undefined && agentProcKind(procs.get(named)?.args ?? '') === agent) {
      const hostedByJarn = ancestorsOf(named, procs).includes(selfPid)
      const current = agent === 'codex' ? withApproval(session, named, procs) : session
      return [{ ...current, pid: named, ...(hostedByJarn && { hostedByJarn: true as const }) }]
    }
    const isOld = now - updatedAt > UNOWNED_TTL_MS
    if (agent === 'codex') return isOld && !codexRuns ? [] : [session]
    if (!claude) return [session]
    const hasEnded = session.headless && session.turnEnded
    return named !== undefined || isOld || hasEnded ? [] : [session]
  })
  return foldChildren(kept, procs)
}
