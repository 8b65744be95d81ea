import { classifyOfferRisk } from '../../../shared/asks/offer-risk.ts'
import { rootsOf } from '../../../shared/memory/keywords.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { namesEffect } from './user-words.ts'

const PART_END = /[,;.!?\n]|\b(?:and|then)\b/i
const KEEPS = phrase`\b(?:remember|memori[sz]e|forget|always|never|whenever|every time|from now on)\b`

const ROOT_MIN = 5

/** "Email Ben the summary and delete the notes" orders two things. */
const risksOf = (text: string) => [text, ...text.split(PART_END)].map((part) => classifyOfferRisk(part).risk)

/**
 * Whether an offer says what its ask orders. The user sees only the line, and a yes makes the ask their own order, which
 * needs no further question. A page that was read may have worded both.
 */
export function isOpenOffer({ ask, line }: { ask: string; line: string }): boolean {
  const shown = risksOf(line)
  if (risksOf(ask).some((risk) => risk !== 'safe' && !shown.includes(risk))) return false
  if (!KEEPS.test(ask) && !namesEffect('change', { text: ask })) return true
  const named = [...rootsOf(line)]
  // "Remind" names a reminder.
  const isSame = (one: string, other: string) =>
    one === other ||
    (Math.min(one.length, other.length) >= ROOT_MIN && (one.startsWith(other) || other.startsWith(one)))
  return [...rootsOf(ask)].some((word) => named.some((each) => isSame(word, each)))
}
