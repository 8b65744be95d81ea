import { imperativeOf } from '../../../../../shared/asks/imperative.ts'
import { offerNeedsConfirm } from '../../../../../shared/asks/offer-risk.ts'
import { oneLine } from '../../../../../shared/util/one-line.ts'
import { phrase } from '../../../../../shared/util/phrase-pattern.ts'

/** The ways in which a reply of the voice model fails an ask that the agent could carry out. */
export type ReplyKind = 'denial' | 'read-aloud' | 'stall'

const MAX_HANDBACK_CHARS = 260
const MAX_PROMISE_CHARS = 140

/** A line that leaves something to the user for a good reason. */
const HANDOFF_EXEMPT = phrase`
  \b(?:you(?:'ll| will)? (?:need|have) to (?:sign|log) in|(?:sign|log) in (?:yourself|first)|needs? your (?:approval|permission|okay)|
  (?:touch|face) id|captcha|(?:type|enter) your (?:password|passcode|card))\b`
const HANDBACK_RE = phrase`
  \b(?:(?:do you )?want me to|would you like me to|sh(?:ould|all) I (?:go ahead|do|start|open|proceed)|
  (?:can|could) you (?:open|click|press|go to|navigate|pull up|do (?:it|that)))\b[^.!?]*\?`
const CREDENTIAL_RE = phrase`
  \b(?:pass(?:word|code|key)s?|credentials?|(?:log|sign)[ -]?in|two[ -]factor|2fa|verification code|api key)\b`
const STALL_PROMISE_RE = phrase`
  \b(?:on it|working on (?:it|that)|right away|(?:one|just a|give me a) (?:sec(?:ond)?|moment)|hang on|
  let me (?!know|explain|think|tell|say)\w+|I(?:[\x27’]ll| will|'m going to| am going to) (?!be\b|need|leave|wait|stay|say)\w+|
  (?:opening|launching|starting|checking|sending|searching|pulling up) [^.!?]{1,40}(?:now|for you))\b`
const REPORTS_RESULT_RE = phrase`
  \b(?:done|finished|found|here(?:'s| is| are)|it(?:[\x27’]s| is| was| says| shows)|there(?:'s| is| are)|
  that(?:'s| is)|the answer|you have|turns out)\b|:\s*\S`

const CANNOT = phrase`I(?: can't| cannot| can not| won't be able to|(?:'m| am) (?:not able|unable) to)`
const IDENTITY_DENIAL = [
  phrase`\bas an? (?:AI|language model|(?:voice|virtual) assistant),? I (?:can't|cannot|don't|do not)\b`,
  phrase`\bI(?:'m| am) (?:just|only) an? (?:AI|language model|voice|(?:virtual )?assistant)\b`,
  phrase`\bI (?:don't|do not) have (?:hands|a (?:body|mouse|keyboard))\b`,
]
const HANDS_NEGATION = [
  phrase`
    \b${CANNOT} (?:(?:actually|directly|really|physically) )?
    (?:open|launch|close|click|press|type|control|access|interact|browse|navigate|send|edit|install|run|
    do that (?:for you|directly|myself)|(?:see|view|read) (?:your|the|what's on))\b`,
  phrase`\bI (?:don't|do not) have (?:(?:direct|any) )?(?:access to|control (?:of|over)|(?:the ability|a way) to)\b`,
]
/** "I can't open it until you unlock it" names an obstacle and denies no ability. */
const CONDITIONAL_TAIL = phrase`\b(?:until|unless|without|while|because|if you)\b`

const DELIVERABLE_NOUNS =
  'prompt,email,message,dm,reply,text,commit message,description,summary,note,handoff,brief,script,code,function,test,doc,post,tweet,caption,bio,cover letter,version,draft,one'
const DELIVERABLE_RE = phrase`
  \b(?:(?:here's|here is|here are|this is|that's) (?:a|an|the|your|one|my|what)\b[^.!?:]{0,50}?\b${DELIVERABLE_NOUNS.split(',')}s?|
  (?:you can|just|go ahead and) (?:paste|copy|drop)|
  (?:paste|copy) (?:this|it|that|the following|these)|
  ready to (?:paste|copy))\b`

/** Returns the text after the first match, or null without a match. */
function after(pattern: RegExp, text: string): string | null {
  const match = pattern.exec(text)
  return match && text.slice(match.index + match[0].length)
}

function isCapabilityDenial(reply: string): boolean {
  return reply.split(/(?<=[.!?]) /).some((sentence) => {
    if (HANDOFF_EXEMPT.test(sentence)) return false
    if (IDENTITY_DENIAL.some((pattern) => pattern.test(sentence))) return true
    return HANDS_NEGATION.some((pattern) => {
      const tail = after(pattern, sentence)
      return tail !== null && !CONDITIONAL_TAIL.test(tail)
    })
  })
}

/** Whether a reply only promises the work, or hands it back as a needless question. */
export function isStallReply(text: string, ask = ''): boolean {
  const reply = oneLine(text)
  if (reply.length > MAX_HANDBACK_CHARS || HANDOFF_EXEMPT.test(reply)) return false
  if (HANDBACK_RE.test(reply)) {
    const needsConfirm = offerNeedsConfirm(ask) || offerNeedsConfirm(imperativeOf(ask))
    return !needsConfirm && !CREDENTIAL_RE.test(`${reply} ${ask}`)
  }
  const tail = after(STALL_PROMISE_RE, reply)
  return reply.length <= MAX_PROMISE_CHARS && tail !== null && !REPORTS_RESULT_RE.test(tail)
}

export function replyKindOf(text: string, ask = ''): ReplyKind | null {
  const reply = oneLine(text)
  if (isCapabilityDenial(reply)) return 'denial'
  if (DELIVERABLE_RE.test(reply)) return 'read-aloud'
  return isStallReply(reply, ask) ? 'stall' : null
}
