import { replyInEnglish } from './other-languages.ts'

const REPLY_MAX = 40
const IT = '(?: (?:it|that|this))?'
const YES_RE =
  /^(?:(?:yes|yeah|yep|yup|sure|ok|okay|alright|absolutely|definitely|of course|confirm(?:ed)?|approved?|please do|(?:and |just |please )?(?:go ahead|do it|send it))(?: |$))+$/
const NO_RE = new RegExp(
  `^(?:(?:ok|okay|oh|actually|please) )?(?:(?:no|nope|nah|(?:cancel|stop|forget|(?:dont|do not)(?: do| send)?)${IT}|not (?:now|yet)|(?:of course|absolutely|definitely) not|never ?mind)(?: |$))+$`,
)
/** These words ask to go on, unlike "Don't! Stop!". */
const GO_ON_RE = /\b(?:don['‘’]?t|do not) (?:cancel|stop|forget)\b/i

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
  if (reply.length > REPLY_MAX || GO_ON_RE.test(text)) return null
  return YES_RE.test(reply) && !DOUBTS_RE.test(text) ? 'yes' : NO_RE.test(reply) ? 'no' : null
}
