/*
 * Turns Claude Code transcripts into a list of sessions, each with its state, open question,
 * subagents and recent activity. A scan picks the files, reads each transcript and its subagent
 * files through two caches that last between scans, and passes the result with the process facts
 * to buildSession, which gets the state from stateOf and the activity from timelineOf. After the
 * reads, the scan drops cached entries whose session it no longer lists and tells the reader to
 * keep the same set of files.
 */
import { basename, join } from 'node:path'
import type {
  AgentActivity,
  AgentQuestion,
  AgentSession,
  AgentSubagent,
} from '../../../shared/coding/live-work.ts'
import type { WorkTerminal } from '../../../shared/coding/work-context.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import type {
  ClaudeTail,
  createClaudeReader,
  SubagentTail,
} from '../../desktop/terminals/agent-files/claude/reader.ts'
import {
  firstQuestion,
  permissionQuestion,
  TOOL_LINE_CHARS,
  toolLine,
} from '../../desktop/terminals/agent-files/claude/tool-calls.ts'
import {
  newestFiles,
  recentFiles,
  type SeenFile,
  transcriptFiles,
} from '../../desktop/terminals/agent-files/claude/transcript-files.ts'
import { prettyModel } from '../../desktop/terminals/agent-files/model-name.ts'
import type { ClaudeProcess } from './agent-processes.ts'
import { hostAppOf } from './host-app.ts'

/** How recently an agent must have written to count as working. */
const WORKING_WINDOW_MS = 20_000
/**
 * How long after the last sign of life a tool call without a result still counts as work. Such a
 * call may write nothing while it runs, so the shorter window alone would end it too early.
 */
const ABANDONED_TOOL_MS = 10 * 60_000
export const LIVE_WINDOW_MS = 6 * 60 * 60_000
export const MAX_SESSIONS = 24
const MAX_SUBAGENTS = 12
const MAX_SUBAGENT_EVENTS = 8

type Cache<Read> = Map<string, SeenFile & { read: Read }>

/** Returns the cached read of a file that has not changed. */
async function readOnce<Read>(cache: Cache<Read>, file: SeenFile, read: () => Promise<Read>): Promise<Read> {
  const known = cache.get(file.path)
  if (known && known.mtimeMs === file.mtimeMs && known.size === file.size) return known.read
  // Nothing is stored when the read rejects, so the next scan tries the file again.
  const fresh = { ...file, read: await read() }
  cache.set(file.path, fresh)
  return fresh.read
}

/** Joins the tool calls with the starts of the subagents that none of them shows. */
function timelineOf(
  trail: ClaudeTail['trail'],
  subagents: readonly AgentSubagent[],
  mtimeMs: number,
): AgentActivity[] {
  const shown = new Set<string>()
  const calls = trail.map(({ toolUseId, at, ...event }): AgentActivity => {
    // A call that started a subagent carries the subagent's id, and that subagent then gets no
    // second line from the starts below.
    const started = toolUseId && subagents.find((subagent) => subagent.toolUseId === toolUseId)
    if (started) shown.add(started.agentId)
    // A call without a time of its own takes the file's write time, as the sort needs a number.
    return { ...event, at: at || mtimeMs, ...(started && { subagentId: started.agentId }) }
  })
  const starts = subagents
    .filter(({ agentId }) => !shown.has(agentId))
    .map(({ agentId, label, startedAt, updatedAt }): AgentActivity => {
      const line = oneLine(`Agent ${label}`, TOOL_LINE_CHARS)
      return { at: startedAt || updatedAt, kind: 'subagent', line, subagentId: agentId }
    })
  const byTime = (one: AgentActivity, other: AgentActivity) => one.at - other.at
  // The starts are sorted before the cut because the slice keeps the end of the list: of 11
  // subagents that no call shows, the 8 that started last remain. The calls are not cut here.
  return [...calls, ...starts.sort(byTime).slice(-MAX_SUBAGENT_EVENTS)].sort(byTime)
}

interface Build {
  sessionId: string
  tail: ClaudeTail
  mtimeMs: number
  subagents: AgentSubagent[]
  terminals: readonly WorkTerminal[]
  /** What the session's process says, if it runs and says anything. */
  process: ClaudeProcess | undefined
  /** The session's process ran at an earlier scan, and has ended since. */
  hasExited: boolean
  now: number
}

/**
 * The transcript cannot tell a permission prompt from a running tool, nor silence from the end. The process can, in
 * versions that write their status.
 */
function stateOf({
  tail,
  mtimeMs,
  subagents,
  process,
  hasExited,
  now,
}: Build): Pick<AgentSession, 'state' | 'question'> {
  // This comes first because an ended process can no longer take an answer, even if the transcript
  // still holds an open question.
  if (hasExited) return { state: 'done', question: null }
  const pending = tail.toolUses.filter(({ id }) => !tail.resolvedToolIds.has(id))
  const asking = pending.find(({ name }) => name === 'AskUserQuestion')
  const question = asking ? firstQuestion(asking.input) : null
  const waiting = (asked: AgentQuestion) => ({ state: 'awaiting_input' as const, question: asked })
  if (question) return waiting(question)
  if (process?.status === 'waiting') {
    // Prefers a call that has not started, as that is the one a permission prompt would hold back;
    // otherwise it takes the first call without a result.
    const call = pending.find(({ id }) => !tail.startedToolIds.has(id)) ?? pending[0]
    // If the waiting call runs a subagent, the question names the tool that the subagent is using
    // instead of the call that started it.
    const inner = subagents.find(({ toolUseId }) => call && toolUseId === call.id)?.currentTool
    if (inner) return waiting({ text: `May Claude Code use ${inner}?`, options: [] })
    if (call) return waiting(permissionQuestion(call))
    return waiting({ text: 'Claude Code waits for your answer in its terminal.', options: [] })
  }

  // Takes the earlier of the two times, so that a write that is no turn does not make the session
  // look busy. With a turn 60 seconds ago and a write 5 seconds ago, idleFor is 60 seconds, which
  // is past the working window.
  const idleFor = now - (tail.lastTurnAt ? Math.min(mtimeMs, tail.lastTurnAt) : mtimeMs)
  // A stop counts only if it was reported at or after the last turn, as an older status describes
  // the time before that turn. Without a process the pattern tests an empty text and fails, so
  // statusAt is not reached.
  const hasStopped = /^(?:idle|shell)$/.test(process?.status ?? '') && process!.statusAt >= tail.lastTurnAt
  // With no status and a call open for 3 minutes, the working window has passed but the last
  // condition still holds. A reported stop cancels both time windows, yet a working subagent keeps
  // the session working.
  const works =
    process?.status === 'busy' ||
    (!hasStopped && idleFor < WORKING_WINDOW_MS) ||
    subagents.some(({ state }) => state === 'working') ||
    (!hasStopped && pending.length > 0 && idleFor < ABANDONED_TOOL_MS)
  return { state: works ? 'working' : 'done', question: null }
}

function buildSession(given: Build): AgentSession {
  const { sessionId, tail, mtimeMs, subagents, terminals, process, hasExited } = given
  const { projectPath } = tail
  const { state, question } = stateOf(given)
  // Shows the first call without a result, or the latest call when all have one.
  const active = tail.toolUses.find(({ id }) => !tail.resolvedToolIds.has(id)) ?? tail.toolUses.at(-1)
  return {
    sessionId,
    agent: 'claude-code',
    projectPath,
    projectName: basename(projectPath) || projectPath,
    model: prettyModel(tail.model),
    hostApp: hostAppOf({ projectPath, agent: 'claude-code' }, terminals),
    state,
    question,
    currentTool: active ? toolLine(active) : '',
    firstUserAsk: tail.start.firstUserAsk,
    lastUserAsk: tail.ask,
    lastMessage: tail.lastAssistantText,
    // A turn that was cut short has no result, though an earlier one may have.
    doneSummary: state === 'done' && (tail.turnEnded || !hasExited) ? tail.turnText : '',
    // After an interruption the process is idle or gone, but the transcript shows no end.
    turnEnded:
      tail.turnEnded || hasExited || (state === 'done' && process?.status === 'idle' && !tail.awaitsAgents),
    ...(tail.turnPrompt && { turnPrompt: tail.turnPrompt }),
    ...(tail.headless && { headless: true as const }),
    ...(tail.editStats && { editStats: tail.editStats }),
    subagents,
    recentActivity: timelineOf(tail.trail, subagents, mtimeMs),
    startedAt: tail.start.startedAt,
    updatedAt: Math.round(mtimeMs),
  }
}

/** Finds the sessions of Claude Code by their transcripts. It reads only those that have changed. */
export function createClaudeSessions(home: string, reader: ReturnType<typeof createClaudeReader>) {
  // A null tail is cached too, so a transcript that yields nothing is not parsed again until it
  // changes.
  const tails: Cache<ClaudeTail | null> = new Map()
  const subagentTails: Cache<SubagentTail> = new Map()

  async function scanSubagents(sessionFile: string, now: number): Promise<AgentSubagent[]> {
    // The subagents lie in a folder named after the transcript: /p/abc.jsonl leads to
    // /p/abc/subagents.
    const folder = join(sessionFile.replace(/\.jsonl$/, ''), 'subagents')
    const files = newestFiles(await recentFiles(folder, now, LIVE_WINDOW_MS), MAX_SUBAGENTS)
    return Promise.all(
      files.map(async (file) => {
        // The state is worked out anew at each scan and kept out of the cache, because an
        // unchanged file passes from working to done by time alone.
        const { finished, ...read } = await readOnce(subagentTails, file, () =>
          reader.parseSubagentTail(file.path),
        )
        return {
          agentId: basename(file.path, '.jsonl').replace(/^agent-/, ''),
          ...read,
          state: !finished && now - file.mtimeMs < WORKING_WINDOW_MS ? 'working' : 'done',
          updatedAt: Math.round(file.mtimeMs),
        }
      }),
    )
  }

  return async function scanClaudeSessions(
    terminals: readonly WorkTerminal[],
    processes: ReadonlyMap<string, ClaudeProcess>,
    exited: ReadonlySet<string>,
  ): Promise<AgentSession[]> {
    const now = Date.now()
    const isRunning = ({ path }: SeenFile) => processes.has(basename(path, '.jsonl'))
    // Asks for files of any age, since the age limit below must not apply to running sessions.
    const all = await transcriptFiles(home, now, Number.POSITIVE_INFINITY)
    // Only sessions without a running process face the age limit and the cap. With 3 running and
    // 40 recent others, 3 + 24 = 27 files are read.
    const recent = all.filter((file) => !isRunning(file) && now - file.mtimeMs < LIVE_WINDOW_MS)
    // A session may wait for the user for longer than a day.
    const files = [...all.filter(isRunning), ...newestFiles(recent, MAX_SESSIONS)]
    const sessions = await Promise.all(
      files.map(async (file): Promise<AgentSession[]> => {
        const [tail, subagents] = await Promise.all([
          readOnce(tails, file, () => reader.parseTail(file.path)),
          scanSubagents(file.path, now),
        ])
        if (!tail?.projectPath) return []
        const sessionId = basename(file.path, '.jsonl')
        const process = processes.get(sessionId)
        const hasExited = exited.has(sessionId)
        const { mtimeMs } = file
        return [buildSession({ sessionId, tail, mtimeMs, subagents, terminals, process, hasExited, now })]
      }),
    )
    const listed = new Set(files.map(({ path }) => path))
    for (const path of tails.keys()) if (!listed.has(path)) tails.delete(path)
    for (const path of subagentTails.keys()) {
      // Goes up from /p/abc/subagents/agent-1.jsonl to /p/abc.jsonl, so a subagent's read lives as
      // long as its session is listed. The path joins the set because the reader is given that set
      // next.
      if (listed.has(`${join(path, '..', '..')}.jsonl`)) listed.add(path)
      else subagentTails.delete(path)
    }
    reader.keepOnly(listed)
    return sessions.flat()
  }
}
