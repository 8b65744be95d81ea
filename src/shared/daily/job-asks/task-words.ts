import { imperativeOf } from '../../asks/imperative.ts'
import { stripLeadFiller, stripRequestWords } from '../../asks/lead-ins.ts'
import { hasVerbHead } from '../../asks/verbs.ts'
import { phrase } from '../../util/phrase-pattern.ts'

/** Verbs of standing orders that are too rare in other asks, or are nouns there. */
const ORDER = phrase`
  ^(?:let me know|brief|notify|alert|warn|ping|monitor|report|prepare|triage|process|collect|count|water|dim|wake|
  track|back up|email|text|message|draft|log|look|see if|make sure)\b`
/** What follows a time in a remark or a question: "every morning I forget my keys", "tomorrow at 9, am I free?" */
const NO_ORDER = phrase`
  ^(?:I|I'm|I've|I'll|my|our|the|a|an|it|it's|its|there|there's|he|she|we|we're|you|you're|they|this|that|these|those|is|are|am|was|
  were|do (?:I|we|you|they)|does|did|has|have|had|should|will|would|can|what|what's|when|where|who|who's|why|how|how's|
  which|and|but|or|of|until|till|to|for|from|is)\b`

/** "In 20 minutes I need to leave" and "go to the gym" give Jarn nothing to do, and "stop telling me" ends something. */
const OWN_DUTY = phrase`
  ^(?:go to (?:(?:the|my) )?(?:gym|bed|sleep|school|church|doctor|dentist)|take (?:an?|the|my) (?:walk|break|nap|shower|bath|pills?|medicine|vitamins?|dog)|
  (?:I|we) (?:need|have|want|would like|'d like) to|I wanna|I (?:asked|told) you|let's|
  stop (?:telling|reminding|notifying|asking|pinging|letting))\b`

/** Whether the words tell Jarn to do something. */
export function isCommand(text: string): boolean {
  const command = imperativeOf(text)
  return hasVerbHead(command) || ORDER.test(command)
}

export const isRemark = (text: string): boolean => OWN_DUTY.test(text) || NO_ORDER.test(imperativeOf(text))

/** Removes what joins the task to its schedule, and words such as "please". */
export const tidyTask = (text: string): string =>
  stripRequestWords(stripLeadFiller(text.replace(/^[\s,:;.–—-]+|^then\b/gi, '')))
