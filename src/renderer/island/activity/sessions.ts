/*
 * Turns sessions and running tools into the short texts and groupings that the activity views
 * show. `foldRunningTools` decides which session a tool belongs to, and `sessionHostLine` later
 * names the tools it is given. `projectLabels` makes the labels that the title and host line
 * functions take as input. The functions are pure, apart from the current time that `relativeTime`
 * uses by default.
 */
import { plainSummary } from '../../../shared/answers/results/session-result.ts'
import type { AgentSession, RunningTool } from '../../../shared/coding/live-work.ts'
import { isWithin } from '../../../shared/util/is-within.ts'
import { activityEvents, friendlyStep } from './steps.ts'

/**
 * Makes paths comparable across separators and trailing slashes: `C:\code\shop\` becomes
 * `C:/code/shop`.
 */
const normPath = (path: string) => path.replace(/[\\/]+/g, '/').replace(/\/$/, '')
/**
 * The value 'shell' counts as an unknown app, so it neither keeps a tool from a session nor
 * appears in the host line.
 */
const knownHost = ({ hostApp }: AgentSession) => (hostApp === 'shell' ? '' : hostApp)

export const sessionRowTitle = ({ title }: AgentSession, label: string) => title?.trim() || label

/** Places each running tool under the newest session of its folder and terminal app; the others stay loose. */
export function foldRunningTools(sessions: AgentSession[] = [], tools: RunningTool[] = []) {
  // `toSorted` copies, so the caller's order is kept. `find` below takes the first match, and this
  // order makes that the newest session.
  const newestFirst = sessions.toSorted((one, other) => other.updatedAt - one.updatedAt)
  const loose: RunningTool[] = []
  const hosted = new Map<string, RunningTool[]>()
  for (const tool of tools) {
    const owner = newestFirst.find((session) => {
      // Only two known and different apps rule a session out. An unknown app on either side still
      // lets the folder decide.
      const otherTerminal = knownHost(session) && tool.hostApp && knownHost(session) !== tool.hostApp
      return isWithin(tool.projectPath, session.projectPath) && !otherTerminal
    })
    if (owner) hosted.set(owner.sessionId, [...(hosted.get(owner.sessionId) ?? []), tool])
    else loose.push(tool)
  }
  // Sessions without tools have no entry in `hosted`, so a reader must handle `undefined`.
  return { tools: loose, hosted }
}

/** Tells projects of the same name apart by their parent folders. */
export function projectLabels(sessions: AgentSession[]): Map<string, string> {
  const nameOf = ({ projectName }: AgentSession) => projectName.trim() || 'project'
  function labelOf(session: AgentSession): string {
    const name = nameOf(session)
    const path = normPath(session.projectPath)
    // Two sessions in the same folder are not ambiguous. `/work/shop` and `/home/shop` are, and
    // become "work/shop" and "home/shop". A folder with no named parent keeps its bare name.
    const ambiguous = sessions.some((other) => nameOf(other) === name && normPath(other.projectPath) !== path)
    const parent = path.split('/').at(-2)
    return ambiguous && parent ? `${parent}/${name}` : name
  }
  return new Map(sessions.map((session) => [session.sessionId, labelOf(session)]))
}

/**
 * Names the project only when the title does not already show it, then the app, then at most two
 * different commands. A session titled "Fix tax" in "shop" with no known app and the commands
 * node, node, vite, tsc gives "shop · node, vite".
 */
export function sessionHostLine(
  session: AgentSession,
  label: string,
  hostedTools: RunningTool[] = [],
): string {
  const commands = [...new Set(hostedTools.map(({ command }) => command).filter(Boolean))]
  const project = sessionRowTitle(session, label) === label ? '' : label
  return [project, knownHost(session), commands.slice(0, 2).join(', ')].filter(Boolean).join(' · ')
}

export function sessionActivityLine(session: AgentSession): string {
  const latest = activityEvents(session.recentActivity).at(-1)
  // A waiting session without a question text falls through to the last line, like a working one.
  if (session.state === 'awaiting_input' && session.question?.text) {
    return `Needs you: ${plainSummary(session.question.text)}`
  }
  if (session.state === 'done') {
    return `Done: ${plainSummary(session.doneSummary || session.lastMessage || latest?.line || '')}`
  }
  return latest?.kind === 'prose' ? plainSummary(latest.line) : friendlyStep(session.currentTool, 'present')
}

/**
 * Rounds down at each step: 59 minutes is "59m ago", 90 is "1h ago" and 1440 is "1d ago". A time
 * in the future gives "just now"; zero, negative or non-finite times give an empty text.
 */
export function relativeTime(at: number, now = Date.now()): string {
  if (!(Number.isFinite(at) && at > 0)) return ''
  const minutes = Math.floor((now - at) / 60_000)
  if (minutes < 1) return 'just now'
  if (minutes < 60) return `${minutes}m ago`
  return minutes < 24 * 60 ? `${Math.floor(minutes / 60)}h ago` : `${Math.floor(minutes / (24 * 60))}d ago`
}
