import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { isWeakTerm, knowledgeTerms } from './ranking/terms.ts'
import { wordMatch } from './ranking/word-match.ts'

const HOW = phrase`\bhow (?:do|can|could|would|should|to)\b|\bwhere(?:'s| is| are| do| can)\b|\bis there (?:a|any) (?:way|shortcut|command|setting)\b|
  \b(?:shortcut|hotkey|tastenkürzel)\b|\bwie (?:kann|mach|geht|stell|schalt|füg|änder)|\bwo (?:ist|sind|finde|kann)\b`

/** Whether someone asks how an application is used. */
export const asksHow = (ask: string): boolean => HOW.test(ask)

const LAUNCH = knowledgeTerms(
  'open launch start relaunch restart reopen close quit exit hide show bring app öffne starte',
)

/** Whether an ask wants more of a tool than that it opens or closes. */
export const wantsMore = (ask: string, drop: ReadonlySet<string>): boolean =>
  [...knowledgeTerms(ask, drop)].some((term) => !LAUNCH.has(term))

const QUESTION = /^(?:what|when|who|whose|which|why|is|are|was|were|did|does|has|have)\b/i
const CLAUSE_END = /[,;]| (?:and|then|und) /
/** What lies in other applications: "clear my inbox", "summarize this email". */
const ELSEWHERE = phrase`\b(?:alarm|appointment|calendar|call|contact|email|inbox|mail|meeting|message|news|
  password|playlist|reminder|restaurant|timer|weather)s?\b`

/** Whether an ask can be an order to the application in front, such as "crop this to a square". */
const mayBeOrder = (ask: string): boolean =>
  (asksHow(ask) || !QUESTION.test(ask.trim())) && !ELSEWHERE.test(ask.split(CLAUSE_END)[0]!)

const COVERED_SHARE = 0.5

/**
 * Whether the found texts are what an ask is about: more than half of its meaningful words, or the first one of an
 * order to the application in front.
 */
export function coversAsk(
  ask: string,
  texts: readonly string[],
  { drop, isFront = false }: { drop: ReadonlySet<string>; isFront?: boolean },
): boolean {
  const terms = [...knowledgeTerms(ask, drop)].filter((term) => !isWeakTerm(term))
  const found = [...knowledgeTerms(texts.join(' '))]
  const covered = terms.map((term) => found.some((own) => wordMatch(term, own, 'ask') > 0))
  if (covered.filter(Boolean).length > COVERED_SHARE * terms.length) return true
  return isFront && covered[0] === true && mayBeOrder(ask)
}
