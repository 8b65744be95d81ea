/*
 * Finds sentences that claim success and removes or hedges them when the task's state is anything
 * but verified. Each sentence is judged alone by the patterns for finished tasks and finished
 * actions, with a guard for negations and conditions. When a sentence was removed, a line stating
 * the real state goes in front, unless the remaining text already says it.
 */
import { phrase } from '../../util/phrase-pattern.ts'
import { trimEndChars } from '../../util/trim-chars.ts'
import { UNCERTAINTY_RE } from '../critical-facts.ts'
import { splitSentences } from '../sentences.ts'
import type { SpeechKind, SpeechTaskState } from '../speech-tag.ts'
import { wordCount } from '../word-count.ts'

/**
 * An opening "Done" counts only before punctuation or the end, so "Finished reports are here" is
 * no claim.
 */
const TASK_DONE_RE = phrase`
  ^(?:(?:ok(?:ay)?|alright),? )?(?:done|finished|completed?|success)(?=[.,!:]|$)|\ball (?:done|set|finished)\b|
  \b(?:it|that|everything|the (?:task|job|work))(?:'s| is| has been| was) (?:all |now )?(?:done|finished|completed?|ready|fixed|taken care of)\b|
  \b(?:it|that) worked\b|\bsuccessfully\b`

const DID = phrase`
  sent|saved|deleted|removed|created|added|updated|changed|moved|renamed|installed|fixed|booked|scheduled|posted|
  published|deployed|merged|pushed|committed|submitted|uploaded|downloaded|copied|opened|closed|finished|completed|
  cancell?ed|paid|ordered|applied|turned (?:on|off)|set up`
const ACTION_DONE_RE = phrase`
  \bI(?:'ve| have)? (?:just |now |also |already )?${DID}\b|^${DID}(?:[.!]|$| (?:the|your|it|an?|to)\b)|
  (?:\b(?:has|have) been|\b(?:is|are)(?: now)?|\b(?:it|that)'s(?: now)?) ${DID}\b`

/** A negation or a condition just before a claim. It does not reach past the end of its clause. */
const CLAIM_GUARD_RE = phrase`
  (?:\b(?:not|never|no|nothing|none|if|when|once|until|whether|unless|before|as soon as)\b|n['’]t\b)[^,;:]*$`
const GUARD_CHARS = 30

/** Whether a sentence claims that a task or an action succeeded. A line about progress may tell of single actions. */
function claimsSuccess(sentence: string, kind: SpeechKind = 'answer'): boolean {
  if (sentence.trimEnd().endsWith('?')) return false
  const claims = kind === 'completion' || kind === 'answer' ? [TASK_DONE_RE, ACTION_DONE_RE] : [TASK_DONE_RE]
  return claims.some((claim) => {
    const at = sentence.search(claim)
    return at >= 0 && !CLAIM_GUARD_RE.test(sentence.slice(Math.max(0, at - GUARD_CHARS), at))
  })
}

type OpenState = Exclude<SpeechTaskState, 'verified'>

const STATE_LINES: Record<OpenState, string> = {
  queued: "It's waiting to start.",
  dispatched: "I'm still working on it.",
  'needs-help': 'I need your help to go on.',
  uncertain: "I couldn't confirm it worked.",
  failed: "That didn't work.",
}

/**
 * Queued and dispatched have no pattern, so their state line is added whenever a claim was
 * removed.
 */
const ALREADY_SAYS: Partial<Record<OpenState, RegExp>> = {
  failed: phrase`\b(?:failed|couldn't|could not|didn't work|did not work|unable|wasn't able|went wrong)\b`,
  'needs-help': phrase`\b(?:I need|needs? (?:you|your)|waiting (?:for|on) you|(?:can|could) you)\b|\?$`,
  uncertain: UNCERTAINTY_RE,
}

/** Hedges or removes the claims of success that the task's state does not support. */
export function withoutUnsupportedClaims(
  line: string,
  state: OpenState,
  kind: SpeechKind | undefined,
): { line: string; reasons: string[] } {
  const reasons: string[] = []
  // One hedge serves the whole line: if doubt is already expressed, longer claims stay as they
  // are.
  let hedged = UNCERTAINTY_RE.test(line)
  const sentences = splitSentences(line)
  const kept = sentences.flatMap((sentence) => {
    if (!claimsSuccess(sentence, kind)) return [sentence]
    // Even in the uncertain state, a claim of up to three words, such as "Done.", is dropped
    // instead of hedged.
    if (state !== 'uncertain' || wordCount(sentence) <= 3) return []
    if (hedged) return [sentence]
    hedged = true
    reasons.push('success-hedged')
    return [`${trimEndChars(sentence, '.!')}, but I couldn't confirm it worked.`]
  })
  const rest = kept.join(' ')
  // Equal counts mean that nothing was removed, since a hedged sentence still yields one entry.
  if (kept.length === sentences.length) return { line: rest, reasons }
  return {
    line: ALREADY_SAYS[state]?.test(rest) ? rest : `${STATE_LINES[state]} ${rest}`.trim(),
    reasons: [...reasons, 'success-claim-removed'],
  }
}
