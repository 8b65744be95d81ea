import { SETUP_CHOICES } from '../../../shared/coding/setup-steps.ts'

export type SetupReply = 'yes' | 'pick' | 'no'

const { doAll, pick, notNow, include, skip, go, add, replace } = SETUP_CHOICES
const MEANINGS = new Map<string, SetupReply>([
  ...[doAll, include, go, add, replace].map((label) => [label, 'yes'] as const),
  [pick, 'pick'],
  ...[notNow, skip].map((label) => [label, 'no'] as const),
])

/**
 * What a reply to a question with these choices means. The page has read the user's words and sends the choice that they
 * mean. Undefined when they are about something else.
 */
export const setupReplyOf = (reply: string, choices: readonly string[]): SetupReply | undefined =>
  choices.includes(reply) ? MEANINGS.get(reply) : undefined
