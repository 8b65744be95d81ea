import { baseOfGerund, ungerund } from '../../../shared/asks/verbs.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'
import { proposalIn, tidyReply } from './turn-kinds.ts'

const ACKNOWLEDGEMENT_RE = phrase`^(?:(?:okay|ok|alright|sure|got it|on it|cool)[,.! ]+){0,6}`
const NARRATION_LEAD_RE = phrase`^(?:I'll|I will|let me(?! know)|I(?:'m| am) (?:going to|gonna))(?! not| never| be\b) `
const SUBJECT_RE = phrase`^(?:I'll|I will|let me|I'm going to|I'm gonna|I am going to|I'm|I am) (?:just |go ahead and )?`

/** The first sentence after any "Okay." or "On it." */
const firstSentence = (line: string) => line.replace(ACKNOWLEDGEMENT_RE, '').split(/(?<=[.!]) /, 1)[0]!

/** Whether a line of Jarn's only announces an action, such as "I'll open Slack." */
function isNarration(text: string): boolean {
  const line = tidyReply(text)
  if (proposalIn(line)) return false
  const sentence = firstSentence(line)
  const firstWord = /^\w+/.exec(sentence.replace(SUBJECT_RE, ''))?.[0] ?? ''
  return NARRATION_LEAD_RE.test(sentence) || baseOfGerund(firstWord) !== undefined
}

/** Turns "Okay, I'll open Slack for you now." into "open Slack". Returns "" for a line that is no narration. */
export function narrationImperative(line: string): string {
  if (!isNarration(line)) return ''
  const action = trimEndChars(firstSentence(tidyReply(line)).replace(SUBJECT_RE, ''), ' .!')
  const command = ungerund(action.replace(/ (?:for you )?(?:right )?now$/i, ''))
  return command.charAt(0).toLowerCase() + command.slice(1)
}
