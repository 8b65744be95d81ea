/*
 * Turns the list of known coding agent sessions and the text of terminal tabs into what a check
 * can read. A handle is matched to a session by id, folder or tty, and the session is then written
 * out as labelled lines or reduced to its last prompt. A target given as plain text goes through
 * the same list first, and the title of the user's front window serves when no session fits. The
 * list is fetched anew for each lookup, so nothing is held between calls.
 */
import type { AgentSession } from '../../../../shared/coding/live-work.ts'
import { isFilePath } from '../../../../shared/loop/plan/ids.ts'
import { isTerminalTarget } from '../../../desktop/focus/app-keys.ts'
import { ttyKey } from '../../loop/checks/probe/matching.ts'
import type { SessionTail } from '../../loop/checks/probe/target-probe.ts'
import { promptFromTerminalTitle } from '../../loop/checks/probe/terminal-title.ts'
import type { SessionHandle } from '../../names/handles.ts'
import { lastSegment, normPath } from '../../names/path-key.ts'
import type { LoopFront } from '../../situation/readers.ts'

/**
 * When both parts are present they share 6000 characters, 1800 for the context and 4200 for the
 * output. The context keeps its beginning, where the header and the asks are, and the output keeps
 * its end, where the newest lines are.
 */
const CONTEXT_MAX = 1800
const OUTPUT_MAX = 4200
const ALONE_MAX = 6000

export type ReadAgentSession = AgentSession & { tty?: string }

export interface SessionReadersDeps {
  agentSessions(): readonly ReadAgentSession[]
  /** The end of a terminal tab's text, without control sequences. */
  terminalText(handle: SessionHandle): Promise<string | null>
  userFront(): Promise<LoopFront | null>
}

/**
 * Gives no element for an empty, false or undefined value, so that spreading the result leaves out
 * the whole line, label included.
 */
const labelled = (label: string, value: string | false | undefined): string[] =>
  value ? [label + value] : []

function formatAgentContext(session: ReadAgentSession): string {
  const { projectName, projectPath, firstUserAsk, lastUserAsk, doneSummary, lastMessage } = session
  const header = [
    ...labelled('', projectName || lastSegment(projectPath)),
    ...labelled('', projectPath && `(${projectPath})`),
    ...labelled('state=', session.state),
    ...labelled('tool=', session.currentTool),
    ...labelled('model=', session.model),
  ]
  const activity = session.recentActivity.map(({ line }) => `\n- ${line}`)
  return [
    ...labelled('session: ', header.join(' · ')),
    ...labelled('initial goal: ', firstUserAsk !== lastUserAsk && firstUserAsk),
    ...labelled('latest user ask: ', lastUserAsk),
    ...labelled('recent activity:', activity.join('')),
    ...labelled('waiting question: ', session.question?.text),
    ...labelled('summary: ', doneSummary !== lastMessage && doneSummary),
    ...labelled('agent: ', lastMessage),
  ].join('\n')
}

const tailOf = ({ lastUserAsk, pid, projectPath }: ReadAgentSession): SessionTail => ({
  last_human: lastUserAsk,
  live: !!pid,
  cwd: projectPath,
})

/** What step checks and looks read of terminal tabs and the coding agents in them. */
export function createSessionReaders({ agentSessions, terminalText, userFront }: SessionReadersDeps) {
  // Without an id this finds nothing among sessions that have one, which lets sessionText go on to
  // its match by agent and folder.
  const withId = (id?: string) => agentSessions().find(({ sessionId }) => sessionId === id)

  async function sessionText(handle: SessionHandle): Promise<string | null> {
    const { agent, cwd, tty } = handle
    const session =
      withId(handle.sessionId) ??
      agentSessions().find(
        (each) => cwd && each.agent === agent && normPath(each.projectPath) === normPath(cwd),
      )
    const context = session && formatAgentContext(session)
    // Without a tty the text is that of the app's front tab, which may hold another session.
    const output = tty || !context ? await terminalText(handle).catch(() => null) : null
    if (!context || !output) return (output ?? context)?.slice(-ALONE_MAX) ?? null
    return `[Session context]\n${context.slice(0, CONTEXT_MAX)}\n\n[Live terminal output]\n${output.slice(-OUTPUT_MAX)}`
  }

  async function sessionTail({ sessionId, tty }: SessionHandle): Promise<SessionTail | null> {
    // A given id decides alone: if it is unknown the answer is null, even when the tty would
    // match. Both ttys pass through ttyKey, so "ttys001" finds a session listed under
    // "/dev/ttys001".
    const session = sessionId
      ? withId(sessionId)
      : agentSessions().find((each) => tty && each.tty && ttyKey(each.tty) === ttyKey(tty))
    return session ? tailOf(session) : null
  }

  /** Takes an agent's kind or a project folder. */
  async function sessionTailByTarget(given: string): Promise<SessionTail | null> {
    const target = given.trim()
    // The lookbehind allows "-code" after "claude" alone, so "Claude-Code" gives "claude" while
    // "codex-code" gives no word.
    const word = /^(claude|codex)(?:(?<=claude)-code)?$/i.exec(target)?.[1]?.toLowerCase()
    if (!word && !isFilePath(target)) return null
    const isMeant = ({ agent, projectPath }: ReadAgentSession) =>
      word ? agent.startsWith(word) : normPath(projectPath) === normPath(target)
    // Ended sessions and those without a prompt are dropped before the newest is taken. The filter
    // also makes a new array, so the sort leaves the caller's list in its order.
    const [newest] = agentSessions()
      .filter((each) => each.pid && each.lastUserAsk && isMeant(each))
      .sort((a, b) => b.updatedAt - a.updatedAt)
    if (newest) return tailOf(newest)

    const { app = '', bundle = '', title = '' } = (await userFront()) ?? {}
    const prompt = isTerminalTarget(app, bundle) && promptFromTerminalTitle(title)
    // A title that lacks the agent's word may show another program's prompt, so it is refused when
    // an agent was asked for.
    if (!prompt || (word && !title.toLowerCase().includes(word))) return null
    return { last_human: prompt, live: true, truncated: true, ...(!word && { cwd: target }) }
  }

  return { sessionText, sessionTail, sessionTailByTarget }
}
