import { oneLine } from '../../../../shared/util/one-line.ts'
import { isOtherAmount } from '../facts/payment.ts'
import type { GateDecision } from './request.ts'

/**
 * What has changed on the screen since the user was asked, as the end of a sentence. `now` is a new judgement of the same
 * act. A yes covers only what its question told.
 */
export function changeSince(asked: GateDecision, now: GateDecision | null): string | undefined {
  const { recipient, text } = asked.message ?? {}
  const open = now?.message
  // Two conversations of a window have the same message box.
  if (recipient && open?.recipient && open.recipient !== recipient)
    return `the conversation was "${open.recipient}", not "${recipient}"`
  // Editors may change blanks and line breaks when they lose the focus to a question.
  if (text && oneLine(open?.text ?? '') !== oneLine(text)) return 'the message had changed'
  const isPayment = asked.effect === 'money' && asked.question && now?.question
  return isPayment && isOtherAmount(asked.question!, now.question!) ? 'the amount had changed' : undefined
}
