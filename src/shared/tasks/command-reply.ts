import { parseConfirmReply } from '../replies/confirm-reply.ts'
import { parseAffirmation } from '../replies/short-lines.ts'
import { wordCount } from '../speech/word-count.ts'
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

/** Whether the words are a yes or a no to a command that a task may not run yet. They may say more: "yes, publish it". */
export const answersCommand = (text: string, asked: Asked): boolean =>
  !approvesOther(text, asked) &&
  (parseConfirmReply(text) !== null ||
    (parseAffirmation(text) !== null && wordCount(text) <= COMMAND_REPLY_WORDS))
