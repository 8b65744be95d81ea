/*
 * Recognises turns that object to what was done, and strips the objecting sentences from a text
 * that also holds an ask. COMPLAINT_RE serves both jobs, tested on one sentence at a time, while
 * the patterns for a whole turn only help to classify it.
 */
import { NOT_WHAT_I_ASKED, REJECTION_ONLY_RE } from '../../../shared/asks/corrections/leads.ts'
import { splitAtSentenceMarks } from '../../../shared/asks/offer-task.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { isBareAssent, tidyReply } from './turn-kinds.ts'

/**
 * Matches zero to three openers, so "no, wait, that didn't work" still counts and NO_RE leaves a
 * text without them as it is.
 */
const NO = phrase`(?:(?:no|nope|ugh|wait)[,.!]? ){0,3}`
const NO_RE = phrase`^${NO}`

export const NOT_WHAT_I_ASKED_RE = phrase`^${NO}(?:${NOT_WHAT_I_ASKED}|I didn't (?:ask for|say|mean) that)[.!]*$`

export const rejectsPick = (reply: string): boolean => REJECTION_ONLY_RE.test(reply.replace(NO_RE, ''))

const COMPLAINT_RE = phrase`
  ^${NO}(?:${NOT_WHAT_I_ASKED}|I didn't ask|(?:that|it) (?:didn't|doesn't|did not) work|nothing happened|
  you (?:didn't|did not|never|keep|still haven't)|(?:you're|you are) not listening|what are you doing|
  this is (?:so )?(?:wrong|annoying|useless|ridiculous)|(?:that's|that is) (?:so )?(?:wrong|annoying|useless))\b`
const REPROACH_RE = phrase`
  \b(?:(?:that's|that is|you're|you are) (?:so )?(?:wrong|annoying|useless|broken|not helping)|
  stop (?:doing|saying)|why (?:did|would) you)\b`

/** A sentence that holds only words such as "Come on." or "Thanks." */
export const BARE_WORDS_RE = phrase`
  ^(?:(?:no|nope|ugh|oh|ok(?:ay)?|hm+|well|please|thanks|thank you|come on|seriously|jarn|right|wait)\b[ ,.!?]*){1,6}$`

/** Drops the sentences that only complain, when something else is left. */
export function dropComplaints(text: string): string {
  const line = oneLine(text)
  const sentences = splitAtSentenceMarks(line)
  if (!sentences.some((sentence) => COMPLAINT_RE.test(sentence))) return line
  // Bare words and assents go only once a complaint was found: "That didn't work. Please. Open
  // Slack." leaves "Open Slack."
  const kept = sentences.filter(
    (sentence) => !COMPLAINT_RE.test(sentence) && !BARE_WORDS_RE.test(sentence) && !isBareAssent(sentence),
  )
  // A text that only complains comes back whole, not empty.
  return kept.join(' ') || line
}

export function isComplaintTurn(text: string): boolean {
  const turn = tidyReply(text)
  return (
    NOT_WHAT_I_ASKED_RE.test(turn) ||
    rejectsPick(turn) ||
    REPROACH_RE.test(turn) ||
    splitAtSentenceMarks(turn).some((sentence) => COMPLAINT_RE.test(sentence))
  )
}
