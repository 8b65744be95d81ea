import { SETUP_CHOICES } from '../../../shared/coding/setup-steps.ts'
import { choiceIndexOf } from '../../../shared/replies/choices.ts'
import { type AskedQuestion, yesOrNo } from '../../../shared/replies/read-reply.ts'

export type SetupReply = 'yes' | 'pick' | 'no'

const { doAll, pick, notNow, include, skip, go, add, replace } = SETUP_CHOICES
const LABELS = new Map<string, SetupReply>([
  ...[doAll, include, go, add, replace].map((label) => [label.toLowerCase(), 'yes'] as const),
  [pick.toLowerCase(), 'pick'],
  ...[notNow, skip].map((label) => [label.toLowerCase(), 'no'] as const),
])
const PICK =
  /^(?:let me |i(?:'ll| will| want to) |i'd like to )?(?:pick|choose|select)(?: (?:them|some|which(?: ones?)?))?$|^(?:only )?some(?: of them)?$/
/** Names some of the steps. Which ones is asked step by step. */
const PARTLY =
  /^(?:(?:yes|ok|okay|sure)[, ]+)?(?:(?:do|run|skip) )?(?:(?:just|only)(?: (?:do|run))? (?:the|step|number)\b|(?:all|everything|them all) (?:but|except)\b|(?:the )?(?:first|second|third|fourth|fifth|last)\b)|^(?:yes|ok|okay|sure|all)\b.{0,20}\b(?:but not|except)\b(?! (?:(?:right |just )?now|yet|today|tonight)\b)/
const ALL =
  /^(?:(?:yes|yeah|sure|ok|okay|please|just)[, ]+)*(?:(?:do|run|include|add|replace) )?(?:all(?: of them)?|them all|everything|both(?: of them)?)$/
const NONE =
  /^(?:skip (?:all|everything)|none)(?: of (?:it|them))?$|^ignore (?:it|them|that|this)$|^i(?:'ll| will) do (?:it|them|that)(?: myself)?$|^(?:i(?:'ve| have)? )?already (?:did|done)(?: (?:it|them|that|this))?$/
const QUESTION: AskedQuestion = { verbs: ['do', 'run', 'include', 'add', 'replace'], isOffer: true }

/** What a reply to a question with these choices means. Undefined when it is about something else. */
export function setupReplyOf(reply: string, choices: readonly string[]): SetupReply | undefined {
  const text = reply
    .trim()
    .toLowerCase()
    .replaceAll('’', "'")
    .replace(/[\s.!]+$/, '')
    .replace(/,? (?:please|thanks|thank you|jarn)$/, '')
  if (choices.includes(pick) && PARTLY.test(text)) return 'pick'
  const label = choices[choiceIndexOf(text, choices.length)]?.toLowerCase() ?? text
  const meant = LABELS.get(label)
  if (meant) return meant
  if (PICK.test(text)) return choices.includes(pick) ? 'pick' : undefined
  if (ALL.test(text)) return 'yes'
  if (NONE.test(text)) return 'no'
  return yesOrNo(reply, QUESTION) ?? undefined
}
