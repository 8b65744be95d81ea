import { type MemoryItem, TASK_KINDS } from '../../../../shared/memory/item.ts'
import { RULE_CLAIM_PREFIX } from '../../../../shared/memory/learned.ts'
import { isStyleItem } from '../../../../shared/memory/style-item.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'

const CHARS_MAX = 3000

/** An ask for a cake does not say "allergic", but its answer depends on that. */
const DIET_RE = phrase`\b(?:allerg\w+|intoleran\w+|vegan|vegetarian|pescatarian|c?oeliac|celiac|diabetic|pregnant|halal|kosher|keto|
  (?:[\w-]+-free )?diet|(?:can't|cannot|can not|must not|doesn't|don't) (?:eat|drink)|
  (?:(?:can't|cannot|can not|must not) have|avoids?|hates?|dislikes?) (?:\w+ ){0,3}(?:\w*nuts?|gluten|wheat|soya?|sesame|milk|dairy|
  lactose|cheese|eggs?|fish|seafood|shellfish|meat|pork|beef|sugar|alcohol|caffeine|coffee))\b`
const LENGTH = phrase`(?:short|brief|concise|long|detailed|plain|simple|formal|casual)\w*`
const ANSWERS = phrase`(?:answers?|repl(?:y|ies)|explanations?|language|words)`
/** How the user wants to be called and answered holds for every ask. */
const MANNER_RE = phrase`\b(?:be called|call me (?!(?:back|on|at|when|if|later|today|tomorrow)\b)|
  goes by (?!(?:the|bus|car|train|bike|foot|boat)\b)|nickname|(?:my|user's) name)\b|
  \b${LENGTH}\b.*\b${ANSWERS}\b|\b${ANSWERS}\b.*\b${LENGTH}\b|
  \b(?:${ANSWERS}|respond|speak|talk)\b.*\bin \w+(?:an|ch|ese|ic|ish)\b|
  \b(?:metric|imperial|celsius|fahrenheit|emojis?|bullet points|british spelling|american spelling)\b`

const isRule = ({ claimKey, pinned }: MemoryItem) =>
  pinned === true || claimKey?.startsWith(RULE_CLAIM_PREFIX) === true

/** Whether the item matters to every ask. The patterns only sort what was saved without saying so. */
export const alwaysHolds = (item: MemoryItem): boolean =>
  !TASK_KINDS.includes(item.kind) &&
  (isRule(item) || isStyleItem(item) || DIET_RE.test(item.text) || MANNER_RE.test(item.text))

/** Returns what always holds, the user's rules first, within the size that every call to a model can carry. */
export function alwaysHolding(items: readonly MemoryItem[]): MemoryItem[] {
  const holding = items.filter(alwaysHolds).sort((a, b) => Number(isRule(b)) - Number(isRule(a)))
  let chars = 0
  return holding.filter(({ text }) => {
    chars += text.length
    return chars <= CHARS_MAX
  })
}
