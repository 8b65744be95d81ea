import {
  BARE_INSISTENCE,
  CORRECTION_LEAD_RE,
  DO_INSIST_RE,
  stripCorrectionLead,
  stripDoInsist,
} from '../../../shared/asks/corrections/leads.ts'
import { stripLeadFiller } from '../../../shared/asks/lead-ins.ts'
import { splitAtSentenceMarks } from '../../../shared/asks/offer-task.ts'
import { replyInEnglish } from '../../../shared/replies/other-languages.ts'
import { plainReply } from '../../../shared/replies/plain-reply.ts'
import { wordCount, wordsOf } from '../../../shared/speech/word-count.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'

const MAX_PROPOSAL_CHARS = 400

/** One line with straight apostrophes. A short reply in another language comes back in English. */
export const tidyReply = (text: string): string => replyInEnglish(oneLine(text.replace(/[‘’]/g, "'")))

const NOISE_RE = /\b(?:u+m+|u+h+m*|erm)\b(?!-)[,.]? ?|\[(?:inaudible|noise|laughter|music|silence)\] ?/gi

/** A spoken turn without hesitations, noise marks and leading filler. */
export const voiceTidy = (text: string): string =>
  stripLeadFiller(tidyReply(text).replace(NOISE_RE, '')).trim()

/** A yes with nothing else. "Do it" insists on the last ask. */
export const isBareAssent = (text: string): boolean => plainReply(text) === 'yes' && !isDoInsist(text)

const REMARK_RE = phrase`
  ^(?:(?:oh|ah|ok(?:ay)?|wow|thanks|thank you),? )*(?:(?:that's|that is) )?(?:really |very |so )?
  (?:cool|great|good|nice(?: one)?|perfect|awesome|amazing|wonderful|fantastic|excellent|lovely|brilliant|interesting|helpful|funny|wow|(?:ha ?)+|
  got it|gotcha|I see|makes sense|(?:good|great|nice) (?:to know|job|work)|well done)
  (?:,? (?:thanks|thank you|Jarn))*[.!]*$`

/** Whether a turn is only a word about the answer. "Okay" and "fine" are left out: they may accept an offer. */
export const isRemark = (text: string): boolean => REMARK_RE.test(tidyReply(text))

const CUT_OFF_RE = phrase`
  ^(?:(?:no|wait|actually),? )?(?:(?:can|could|would|will) you(?: please| just)?|I (?:want|need)(?: you)?(?: to)?|I mean|
  how do I|what about|let's|(?:\S+ ){0,2}and then|(?:\S+ ){0,2}(?:the|an?|my|to|and|but))[\s,.…—-]*$`

/** Whether a turn stops before it says what it wants. */
export function isCutOffFragment(text: string): boolean {
  const turn = voiceTidy(text)
  // "Press A" and "plan A" end in a letter, not in an article.
  return CUT_OFF_RE.test(turn) && !/ A\.?$|^(?:press|hit|type) a\.?$/.test(turn)
}

const BACK_REFERENCE_RE = phrase`
  \b(?:(?<!\b(?:time|day|date) is )it(?! rain)|them|those|these|ones|(?:that|this|the \w+) one|the same|there(?=[\s?.!]*$)|
  (?:that|this)(?=[?.!,]|$| (?:again|to|in|for|up|instead|mean)\b))\b`

/** Whether a turn points back at something that was said, as "it" and "that one" do. */
export const refersBack = (text: string): boolean => BACK_REFERENCE_RE.test(text)

const PROPOSAL_RE = phrase`
  \b(?:want me to|would you like|(?:should|shall) I|I (?:can|could)(?!'t| not)|if you(?:'d)? (?:want|like)|say the word)\b`

/** Returns the sentences of Jarn's line that ask or propose something, or "". */
export function proposalIn(text: string): string {
  return splitAtSentenceMarks(tidyReply(text))
    .filter((sentence) => sentence.endsWith('?') || PROPOSAL_RE.test(sentence))
    .join(' ')
    .slice(0, MAX_PROPOSAL_CHARS)
}

const VOICE_INSIST_RE = phrase`
  ^(?:(?:come on|yes|yeah),? (?:just|you) do it|come on,? do it|I said do it|why (?:aren't|haven't) you (?:doing|done) it|
  (?:you're|you are) not doing it|get on with it)[.!?]*$`
const BARE_INSISTENCE_RE = phrase`\b${BARE_INSISTENCE}\b`
const WHAT_I_ASKED_RE = /\bwhat I (?:asked|said|meant|want|wanted)\b/i

/** Whether a turn only insists that the last ask be done. */
export function isDoInsist(text: string): boolean {
  const turn = voiceTidy(text)
  if (!turn || isCutOffFragment(text)) return false
  if (VOICE_INSIST_RE.test(turn)) return true
  if (DO_INSIST_RE.test(turn)) return BARE_INSISTENCE_RE.test(turn) && stripDoInsist(turn) === ''
  return CORRECTION_LEAD_RE.test(turn) && !stripCorrectionLead(turn) && WHAT_I_ASKED_RE.test(turn)
}

const REPLY_WORD_RE = /^(?:no|nope|nah|not|yes|yeah|yep|actually|wait|instead|i mean)\b/i

/** Whether a turn corrects, confirms or insists on the ask before it. */
export function isCorrectionTurn(text: string): boolean {
  const turn = voiceTidy(text)
  return isBareAssent(text) || isDoInsist(text) || CORRECTION_LEAD_RE.test(turn) || REPLY_WORD_RE.test(turn)
}

export const CANCEL_RE = phrase`
  ^(?:(?:ok(?:ay)?|oh|no|actually|wait),? ){0,3}
  (?:never\s?mind(?: that)?|forget (?:it|that|about it)|cancel(?: that| it)?|scratch that|stop(?: that| it)?)(?=[,.!]|$)`
export const RECALL_RE = phrase`\b(?:what (?:did|was) (?:I|you) (?:just )?(?:say|ask|saying|asking)|say that again|repeat that|what was (?:that|my (?:last )?question))\b`

export function startsFreshGoal(text: string): boolean {
  const turn = tidyReply(text)
  if (CANCEL_RE.test(turn)) return true
  if (isCorrectionTurn(turn) || isCutOffFragment(turn) || RECALL_RE.test(turn)) return false
  const head = stripLeadFiller(turn).replace(/^(?:(?:(?:can|could|would|will) you|please|just),? )+/i, '')
  return !refersBack(wordsOf(head).slice(0, 6).join(' ')) && wordCount(turn) >= 3
}
