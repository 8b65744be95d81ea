import { parseConfirmReply } from '../replies/confirm-reply.ts'
import { parseAffirmation } from '../replies/short-lines.ts'
import { wordCount } from '../speech/word-count.ts'

const COMMAND_REPLY_WORDS = 8

/** Whether the words are a yes or a no to a command that a task may not run yet. They may say more: "yes, publish it". */
export const answersCommand = (text: string): boolean =>
  parseConfirmReply(text) !== null ||
  (parseAffirmation(text) !== null && wordCount(text) <= COMMAND_REPLY_WORDS)
