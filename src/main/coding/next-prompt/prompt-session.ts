/*
 * Turns an agent session into the subject and history that `PromptSession` carries. The history
 * goes from old to new: the user's first and last requests, the agent's latest steps, then how
 * things stand now. Each part passes through `quoted`, which yields nothing for an empty text, so
 * an absent part leaves no lead line behind.
 */
import { type AgentSession, codingAgentName } from '../../../shared/coding/live-work.ts'
import type { PromptSession } from '../../../shared/coding/prompt-guide.ts'
import { redactSecretShapes } from '../../../shared/redaction/scrub/shapes.ts'
import { ellipsize } from '../../../shared/util/cut-text.ts'

// Together they stay within the 8000 characters that the prompt writer takes.
const ASK_CHARS = 800
const STEPS_MAX = 6
const STEPS_CHARS = 1600
/**
 * 800 + 800 + 1600 + 4000 make 7200, which leaves 800 characters for lead lines and blank lines.
 */
const END_CHARS = 4000

/**
 * Redaction comes before the cut, since half a secret might no longer have a recognisable shape.
 */
const quoted = (lead: string, text: string, max: number) =>
  text && `${lead}\n${ellipsize(redactSecretShapes(text), max)}`

function endOf({ state, question, doneSummary, lastMessage }: AgentSession): string {
  // An open question wins over `state`, even over "done".
  if (question) {
    const options = question.options.map(({ label }) => `- ${label}`)
    return quoted(
      'It waits for the answer to this question:',
      [question.text, ...options].join('\n'),
      END_CHARS,
    )
  }
  if (state !== 'done') return 'It is still working.'
  return (
    quoted('It has finished, and reports:', doneSummary || lastMessage, END_CHARS) ||
    'It stopped without a report.'
  )
}

/** What the writer of a session's next prompt must know of it. */
export function promptSession(session: AgentSession): PromptSession {
  const { firstUserAsk, lastUserAsk, projectName, recentActivity } = session
  const steps = recentActivity.slice(-STEPS_MAX).map(({ line }) => line)
  const history = [
    firstUserAsk !== lastUserAsk && quoted('The user first asked for:', firstUserAsk, ASK_CHARS),
    quoted('The user last asked for:', lastUserAsk, ASK_CHARS),
    quoted('What the agent did last:', steps.join('\n'), STEPS_CHARS),
    endOf(session),
  ]
  return {
    subject: `${codingAgentName(session)} in ${projectName}`,
    history: history.filter(Boolean).join('\n\n'),
  }
}
