import { userTurnsOfAsk } from '../../../shared/asks/ask-turns.ts'
import { stripRequestWords } from '../../../shared/asks/lead-ins.ts'
import { pastOfRequest } from '../../../shared/loop/wording/past-tense.ts'

/**
 * A second sentence, a condition or a change of mind can make the rest untrue, and "I" has no place in a sentence that
 * Jarn says.
 */
const NOT_PLAIN_RE =
  /[.!?;:…](?=\s)|\b(?:actually|because|but|i|if|instead|mean|never|no|not|or|rather|sorry|unless|until|wait|we|when|while)\b|n['’]t\b/i
/** Tells that the request may hold a text or a name, in which "my" must stay as it is. */
const OWN_WORDING_RE =
  /["“‘]|^(?:message|post|rename|tell|text|type|write)\b|\b(?:called|named|titled|say|says|saying)\b/i
const THANKS_RE = /[\s,.!]+(?:thanks|thank you|cheers)[\s.!]*$/i
const TO_USER: ReadonlyMap<string, string> = new Map([
  ['my', 'your'],
  ['our', 'your'],
  ['mine', 'yours'],
  ['me', 'you'],
  ['us', 'you'],
  ['myself', 'yourself'],
])

/**
 * "Add eggs to my list" becomes "Added eggs to your list". Returns undefined unless the ask is one plain request. An app
 * that was opened keeps its own name, however the ask wrote it.
 */
export function receiptOfRequest(ask: string, apps: readonly string[] = []): string | undefined {
  const [turn = '', ...laterTurns] = userTurnsOfAsk(ask)
  const request = stripRequestWords(turn.replace(THANKS_RE, ''))
  if (laterTurns.length > 0 || NOT_PLAIN_RE.test(request)) return undefined
  const receipt = pastOfRequest(request)
  const opened = apps.find((app) => receipt?.toLowerCase() === `opened ${app.toLowerCase()}`)
  if (opened) return `Opened ${opened}`
  const toUser = receipt?.replace(/\b(?:my|our|mine|me|us|myself)\b/g, (word) => TO_USER.get(word)!)
  return toUser !== receipt && OWN_WORDING_RE.test(request) ? undefined : toUser
}
