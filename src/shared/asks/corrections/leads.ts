import { phrase } from '../../util/phrase-pattern.ts'
import { LEAD_FILLER_RE, LEAD_GAP } from '../lead-ins.ts'

const REJECTION = phrase`
  not (?:that|this)(?: one)?|(?:that's |that is |it's |you (?:opened|picked|chose|played) )?(?:the )?wrong (?:one|file|folder|document|tab|window|app|link|page|song)|
  (?:that's|that is) not (?:it|the (?:right )?one)|(?:try |pick )?(?:the other|another|a different) one`

/** A rejection of the last pick with nothing else. */
export const REJECTION_ONLY_RE = phrase`^${REJECTION}(?:,? please)?[\s.!]*$`

export const NOT_WHAT_I_ASKED = phrase`(?:(?:that|this|it)(?:'s| is| was) )?not what I (?:asked(?: for)?|said|meant|want(?:ed)?)`

/** After a "no" without a comma these begin a correction, while "no sound in Zoom" is an ask of its own. */
const AFTER_BARE_NO = phrase`
  \d+|the|an?|my|i|no|not|that|this|it|in|on|to|at|from|with|for|just|wait|actually|sorry|
  open|use|go|make|try|send|move|delete|close|play|show|put|set`
const DECLINE = phrase`thanks?|stop|(?:please )?(?:don't|do not)|never\s?mind|cancel|forget|not (?:now|yet|at all)|
  (?:absolutely|definitely|of course|please) not|nothing|none|nobody|never|hang on|no problem|
  (?:go ahead|continue|yes|yeah|sorry|not you|(?:hello|hi|hey|good (?:morning|afternoon|evening|night))(?: (?:there|again|jarn))?|(?:one more|another) (?:thing|question)|(?:maybe )?(?:ok(?:ay)?|later)(?: (?:on|today|tonight|maybe|please|then))?)(?=\W*$)|
  (?:that|it|everything)'s (?:fine|ok|okay|all|done|mine|gone|good|great|right|correct)|it (?:was|has been) (?:already )?\w{3,}ed|
  let's (?:wait|not|leave|see|stop)|I'm|I'll|
  I (?:will|was|am|already|have (?:an?|to|already)|did|didn't|don't|changed|still|need (?:it|that|them)|(?:need|want) to keep)|I've|let me|(?:leave|skip|keep) (?:it|that|them)`
const QUESTION = phrase`
  what(?! I )|who|when|where|why|how|which|
  (?:can|could|would|will) you (?:check|repeat|read|tell|say|explain|hear)|are you|
  (?:is|are|was|were|am|does|did|has) (?:I|we|he|she|it|they|there|my|our|the|any\w*)|(?:do|have) (?:I|we|they)`

const LEAD = phrase`
  (?:no|nope|nah)(?=[,.!…—]| ${AFTER_BARE_NO}\b)(?=\W+\w)|
  (?:wait|sorry|oops|hold on|correction|scratch that)(?=[,.!:…—]| (?:no|not|actually|I meant?)\b)(?=\W+\w)|
  (?:actually|(?:or )?rather|instead(?! of)|I meant to say|what I meant was|I meant?(?: to\b)?|I said)(?=\W+\w)|
  make (?:that|it)(?= \d| (?:one|two|three|four|five|ten|fifteen|twenty|thirty)\b)|
  ${NOT_WHAT_I_ASKED}|(?:that's|that is) wrong|
  ${REJECTION}(?=[,.;] (?!please)\w)`
const LEADS = phrase`(?:${LEAD}(?:${LEAD_GAP}|$)){1,5}`

/**
 * The words that open a correction. A bare rejection matches with nothing to strip. A "no" that stands alone, declines
 * or is followed by a new question is no correction: it would run the earlier ask again.
 */
export const CORRECTION_LEAD_RE = phrase`
  ${LEAD_FILLER_RE}(?!${LEADS}(?:(?:wait|hold on|oh|please) )?(?:${DECLINE}\b|${QUESTION}\b|(?:no|wait|hold on)\W*$))
  (?:${LEADS}|(?=${REJECTION}(?:,? please)?[\s.!]*$))`

export const stripCorrectionLead = (text: string): string => text.replace(CORRECTION_LEAD_RE, '').trim()

const INSIST_TAIL = phrase`(?:,? (?:now|please|already|again|anyway|then|yourself|for me|jarn)){0,4}`
export const BARE_INSISTENCE = phrase`
  (?:(?:can|could|will) you |I (?:want|need|asked|told) you to |I said,? |you |go ahead and )?(?:just |actually |please ){0,2}
  (?:do (?:it|that|what I (?:asked|said|told you))|get it done|make it happen)`
const NO_LESSON = phrase`(?:don't|do not|stop) (?:tell(?:ing)?|show(?:ing)?|explain(?:ing)?|ask(?:ing)?)(?: me| it)?(?: how)?`

/** The words that insist on the last ask. "Do it in Safari" changes the ask and is none. */
export const DO_INSIST_RE = phrase`
  ${LEAD_FILLER_RE}(?:no${LEAD_GAP})?(?:${NO_LESSON}${LEAD_GAP})?
  (?:${BARE_INSISTENCE}${INSIST_TAIL}(?=\s*$|[,.!?;]| and\b| (?:just )?do it\b)|I (?:asked|told) you to\b)`

export function stripDoInsist(text: string): string {
  const rest = text.replace(DO_INSIST_RE, '').replace(/^[\s,.!?;]*(?:and (?:then )?)?/i, '')
  // "Do it, just do it" adds nothing.
  return DO_INSIST_RE.test(rest) ? '' : rest.trim()
}
