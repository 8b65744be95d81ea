import type { PrioritizedTask } from '../../../shared/daily/priorities.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'

const PERSONAL_RE = phrase`
  \b(?:mum|mom|dad|wife|husband|kids|son|daughter|family|friends?|birthday|wedding|dinner|groceries|recipes?|gym|workout|yoga|
  doctor(?:'s)?|dentist|vet|pharmacy|holidays?|vacation|hotels?|rent|landlord|plumber|laundry|dog|cat|personal)\b`

/** Whether a text is about the user's work or their own life. */
export const classifyBucket = (text: string): PrioritizedTask['bucket'] =>
  PERSONAL_RE.test(text) ? 'personal' : 'work'
