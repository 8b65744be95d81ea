import { LOCAL_OPEN_RE } from '../asks/ask-shapes.ts'
import { hasVerbHead } from '../asks/verbs.ts'
import { parseConfirmReply } from '../replies/confirm-reply.ts'
import { parseAffirmation } from '../replies/short-lines.ts'
import { wordCount } from '../speech/word-count.ts'
import { phrase } from '../util/phrase-pattern.ts'
import type { HeldCommand } from './task.ts'

const COMMAND_REPLY_WORDS = 8
const SEND_BUTTON_RE = /^press "[^"]*\bsend\b/i
const WOULD_SEND_RE = /^would send\b/

type Asked = Pick<HeldCommand, 'command'> & Partial<Pick<HeldCommand, 'reason'>>

/** Whether the words only approve sending something, as "send it" does, while the command does something else. */
export function approvesOther(text: string, { command, reason = '' }: Asked): boolean {
  const approvesSending = /\bsend\b/i.test(text) && parseConfirmReply(text) === 'yes'
  return approvesSending && !SEND_BUTTON_RE.test(command) && !WOULD_SEND_RE.test(reason)
}

const REFUSAL_RE = phrase`^(?:(?:no|nope|nah)[\s,.!;]+)`
const INSTEAD_RE = phrase`^(?:(?:ok|okay|please|actually|but)[\s,.!]+)*(?:only|instead|rather|just the|not (?:the|that|this))\b|\binstead[.!]*$`

/** "Okay, what's the weather?", "go ahead and open Notes" and "no, play jazz" are for Jarn itself. */
const FOR_JARN_RE = phrase`\?$|^(?:(?:what|when|where|who|how)(?:'s| is| time)|play|call|remind|tell me|show me|set (?:an?|the|my))\b`
const isForJarn = (wish: string) => LOCAL_OPEN_RE.test(wish) || FOR_JARN_RE.test(wish)

/** Whether the words say what to do in place of a command: "use npm pack instead", "only delete the cache". */
export function replacesCommand(text: string): boolean {
  const said = text.trim()
  const wish = said.replace(REFUSAL_RE, '')
  if (isForJarn(wish) || parseConfirmReply(said)) return false
  return INSTEAD_RE.test(wish) || (wish !== said && hasVerbHead(wish))
}

/** Whether the words begin with a yes and go on about the same, as "yes, publish it" does. */
function approvesInMoreWords(text: string): boolean {
  const said = parseAffirmation(text)
  const rest = said?.residual.trim().replace(/^and /i, '') ?? ''
  return said !== null && wordCount(text) <= COMMAND_REPLY_WORDS && !isForJarn(rest)
}

/**
 * Whether the words answer the question about a command that a task may not run yet: a yes, a no, or what to do instead.
 * They may say more: "yes, publish it".
 */
export const answersCommand = (text: string, asked: Asked): boolean =>
  !approvesOther(text, asked) &&
  (parseConfirmReply(text) !== null || replacesCommand(text) || approvesInMoreWords(text))
