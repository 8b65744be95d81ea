import { hasVerbHead } from '../../../shared/asks/verbs.ts'
import { replyInEnglish } from '../../../shared/replies/other-languages.ts'
import { plainReply } from '../../../shared/replies/plain-reply.ts'
import { NAME_LEAD_RE, NOT_A_NAME_RE, QUESTION_RE } from './patterns.ts'
import { matchWorkspaceAsk } from './workspace-ask.ts'
import { cleanWorkspaceName } from './workspace-name.ts'

/** How long a question for a name, or for one of several workspaces, waits for its answer. */
export const PENDING_NAME_MS = 60_000
const MAX_NAME_REASKS = 2
const MAX_NAME_WORDS = 6
const REPLY_MAX = 120

interface NameQuestion {
  askedAt: number
  /** How often it was asked again. */
  reasks: number
}

type PendingNameReply =
  /** "drop": the reply is about something else. */
  { kind: 'drop' } | { kind: 'reask' } | { kind: 'giveup' } | { kind: 'name'; name: string }

/** "Email Anna the report", unlike "Plan trips" */
const isAsk = (reply: string) => hasVerbHead(reply) && /\b(?:the|an?|my|me|to|this|that)\b/i.test(reply)

/** Interprets a reply to the question of what to call a workspace. */
export function readPendingName(
  replied: string,
  question: NameQuestion | null,
  now: number,
): PendingNameReply | undefined {
  if (!question) return undefined
  const reply = replied.trim()
  if (now - question.askedAt > PENDING_NAME_MS || !reply || reply.length > REPLY_MAX) return { kind: 'drop' }
  const ask = matchWorkspaceAsk(reply)
  if ((ask?.kind === 'save' && !ask.name) || plainReply(reply) === 'wait')
    return { kind: question.reasks < MAX_NAME_REASKS ? 'reask' : 'giveup' }
  const isOther = ask || NOT_A_NAME_RE.test(replyInEnglish(reply)) || QUESTION_RE.test(reply) || isAsk(reply)
  if (isOther || plainReply(reply) === 'no') return { kind: 'drop' }
  const said = reply.replace(NAME_LEAD_RE, '').trim()
  const name = said.split(/\s+/).length > MAX_NAME_WORDS ? '' : cleanWorkspaceName(said)
  return name ? { kind: 'name', name } : { kind: 'drop' }
}
