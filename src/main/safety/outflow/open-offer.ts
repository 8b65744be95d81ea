import { classifyOfferRisk } from '../../../shared/asks/offer-risk.ts'
import { rootsOf } from '../../../shared/memory/keywords.ts'
import { ordersKeeping } from '../orders/keeping.ts'
import { ordersAct } from '../orders/verbs.ts'

const PART_END = /[,;.!?\n]|(?<!\p{L})(?:and|then|und|dann|et|puis|y|luego|e|poi|então)(?!\p{L})/iu
const ROOT_MIN = 5

const partsOf = (text: string) => text.split(PART_END).filter((part) => part.trim())

/** "Email Ben the summary and delete the notes" orders two things. */
const risksOf = (text: string) => [text, ...partsOf(text)].map((part) => classifyOfferRisk(part).risk)

const isAct = (text: string) => ordersKeeping(text.trim()) || ordersAct(text.trim())

/** The acts that a text orders: "add milk, eggs and bread to the list" is one. */
function actsOf(text: string): string[] {
  const acts: string[] = []
  for (const part of partsOf(text)) {
    if (isAct(part)) acts.push(part)
    else if (acts.length > 0) acts.push(`${acts.pop()} ${part}`)
  }
  return acts.length > 0 || !isAct(text) ? acts : [text]
}

/** "Remind" names a reminder. */
const isSameRoot = (one: string, other: string) =>
  one === other ||
  (Math.min(one.length, other.length) >= ROOT_MIN && (one.startsWith(other) || other.startsWith(one)))

/**
 * Whether an offer says what its ask orders. The user sees only the line, and a yes makes the ask their own order, which
 * needs no further question. A page that was read may have worded both.
 */
export function isOpenOffer({ ask, line }: { ask: string; line: string }): boolean {
  const shown = risksOf(line)
  if (risksOf(ask).some((risk) => risk !== 'safe' && !shown.includes(risk))) return false
  const named = [...rootsOf(line)]
  return actsOf(ask).every((act) =>
    [...rootsOf(act)].some((root) => named.some((each) => isSameRoot(root, each))),
  )
}
