/*
 * Decides whether a finished action earns one more offer, judging by the ask, the closing message
 * and the tools its steps used. An opened coding agent is looked at first and leads to an offer to
 * run the dev server. Failing that, a message that reports a running server leads to an offer to
 * open it in the browser. Null means that neither fits or that the ask already covered it.
 */
import type { NextStepOffer } from '../task/guide-state.ts'
import { MAX_ASK_CHARS } from './next-step.ts'

const OPENED_AGENT_PROJECT_RE =
  /\b(?:opened|started|launched) (?:claude(?: code)?|codex) (?:in|on|for) (\S+)/i
/**
 * Group 1 stays undefined for "this project" or "my repo", which leads to the wording without a
 * name.
 */
const ASK_OPEN_PROJECT_AGENT_RE =
  /\b(?:open|start|launch) (?:claude(?: code)?|codex) (?:in|on|for) (?:(?:this|that|the|my) (?:project|repo|folder)\b|(?:the |my )?(\S+))/i
const ASK_ALREADY_RUNS_SERVER_RE = /\b(?:dev server|localhost|local server|run dev)\b/i
const STARTED_SERVER_MSG_RE =
  /\bstarted\b.{0,30}\bserver\b|\b(?:running|serving|listening) (?:on|at) \S*(?:localhost|127\.0\.0\.1)/i
const ASK_ALREADY_OPENS_BROWSER_RE = /\bopen\b.{0,40}\b(?:browser|chrome|safari|firefox)\b/i
const LOCAL_ADDRESS_RE = /https?:\/\/(?:localhost|127\.0\.0\.1):\d{2,5}[^\s)\]]*/i

export interface FollowUpOffer {
  offer: NextStepOffer
  chips: string[]
}

interface FinishedAction {
  declinedLast: boolean
  ask: string
  /** The closing message of the action. */
  message: string
  stepTools: readonly string[]
}

const followUp = (line: string, ask: string, chips: string[]): FollowUpOffer => ({
  offer: { line, ask: ask.slice(0, MAX_ASK_CHARS) },
  chips,
})
/**
 * The patterns capture up to the next space, so "Opened Codex in shop." yields "shop." and needs
 * its full stop removed. A missing capture becomes an empty string, which lets callers fall back
 * with `||`.
 */
const withoutEndMark = (text = '') => text.replace(/[.!?]+$/, '')

export function actionFollowUpOfferFor({
  declinedLast,
  ask,
  message,
  stepTools,
}: FinishedAction): FollowUpOffer | null {
  if (declinedLast || !ask.trim() || !message.trim()) return null

  // The message is the better evidence. The ask only says what was wanted, so it counts only when
  // a step used the session tool.
  const agent =
    OPENED_AGENT_PROJECT_RE.exec(message) ??
    (stepTools.includes('session') ? ASK_OPEN_PROJECT_AGENT_RE.exec(ask) : null)
  // An ask that already mentions the dev server falls through to the browser check instead of
  // ending here.
  if (agent && !ASK_ALREADY_RUNS_SERVER_RE.test(ask)) {
    const project = withoutEndMark(agent[1])
    return followUp(
      project
        ? `Want me to get ${project} running on localhost too?`
        : 'Want me to start the dev server too?',
      `Get the local dev server running for ${project || 'this project'} and open it in my browser`,
      ['Get localhost running', 'Check git status'],
    )
  }

  if (
    !STARTED_SERVER_MSG_RE.test(message) ||
    ASK_ALREADY_OPENS_BROWSER_RE.test(ask) ||
    stepTools.includes('open')
  )
    return null
  const address = withoutEndMark(LOCAL_ADDRESS_RE.exec(message)?.[0])
  return followUp(
    'Want me to open it in your browser?',
    `Open ${address || 'the local dev server'} in my browser`,
    ['Open in browser'],
  )
}
