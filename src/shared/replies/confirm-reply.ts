import { replyInEnglish } from './other-languages.ts'

const REPLY_MAX = 40
const YES = new Set(
  'yes,yeah,yep,yup,sure,ok,okay,confirm,confirmed,approve,go ahead,do it,send it,yes do it,yes go ahead'.split(
    ',',
  ),
)
const NO = new Set(
  'no,nope,nah,cancel,stop,dont,do not,dont do it,dont send it,no dont,not now,never mind'.split(','),
)

/** "OK?" asks back, and "OK 👎" is no yes. */
export const DOUBTS_RE = /[?？؟👎❌🚫⛔🛑✋]/u

/** Reads a reply that is a yes or a no as a whole. A sentence that only contains one is neither. */
export function parseConfirmReply(text: string): 'yes' | 'no' | null {
  const reply = replyInEnglish(text)
    .toLowerCase()
    .replace(/['‘’]/g, '')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
    .replace(/^(?:jarn )?(?:u[mh] )?/, '')
    .replace(/ (?:jarn|please|thanks|thank you)$/, '')
  if (reply.length > REPLY_MAX) return null
  return YES.has(reply) && !DOUBTS_RE.test(text) ? 'yes' : NO.has(reply) ? 'no' : null
}
