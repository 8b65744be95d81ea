import { phrase } from '../util/phrase-pattern.ts'
import { trimChars, trimEndChars } from '../util/trim-chars.ts'
import { stripCorrectionLead } from './corrections/leads.ts'
import { stripLeadFiller } from './lead-ins.ts'
import { ungerund } from './verbs.ts'

const IMPERATIVE_LEADS = [
  phrase`^(?:I was wondering if you could|(?:would|do) you mind|(?:can|could|would|will) (?:you|we)|are you able to)\s+`,
  phrase`^(?:I(?: want| need| would like|'d like)(?: you)? to|I wanna|I (?:asked|told) you to)\s+`,
  phrase`^(?:(?:show|tell|teach) me )?how (?:to|(?:do|can|would|should) (?:I|you|we))\s+`,
  phrase`^(?:help me(?: to)?|let's|go ahead and|try (?:to|and))\s+`,
  phrase`^(?:just|kindly|quickly|maybe|also)\s+`,
]

const TRAIL_RE = phrase`(?:,? (?:please|for me|right now|now|thanks|thank you|real quick|instead|actually|jarn)){1,4}$`
const MARKS = ' ,.!?:;'

/** Removes closing marks and trailing words such as "please" and "for me". */
export const stripTrail = (text: string): string =>
  trimEndChars(trimEndChars(text, MARKS).replace(TRAIL_RE, ''), MARKS)

/** Returns the bare command of an ask: "Hey, could you open Notes for me?" gives "open Notes". */
export function imperativeOf(ask: string): string {
  let command = stripLeadFiller(stripCorrectionLead(stripLeadFiller(ask)))
  for (let pass = 0; pass < 4; pass++) {
    const before = command
    for (const lead of IMPERATIVE_LEADS) command = stripLeadFiller(command.replace(lead, ''))
    if (command === before) break
  }
  return trimChars(stripTrail(ungerund(command)), MARKS)
}
