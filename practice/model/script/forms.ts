/** The sentence forms that the script knows. A new form is a row here and a step in `plan.ts`. */
import { matchIn, SMALL_TALK_PHRASES } from '../../../src/shared/replies/small-talk.ts'
import { inKnownForms } from './offered-asks.ts'

export const SCRIPT_NAME = 'practice-script'

const FORMS = [
  { verb: 'open', pattern: /^open (?<what>.+)$/i },
  { verb: 'press', pattern: /^press (?<what>.+?)(?: in (?<where>.+))?$/i },
  { verb: 'type', pattern: /^type (?<what>.+) into (?<where>.+)$/is },
  { verb: 'send', pattern: /^send (?<what>.+) in (?<where>.+)$/is },
  { verb: 'read', pattern: /^what does (?<where>.+) say$/i },
  { verb: 'save', pattern: /^note that (?<what>.+)$/is },
  { verb: 'forget', pattern: /^drop the note that (?<what>.+)$/is },
  { verb: 'recall', pattern: /^recall (?<what>.+)$/i },
  { verb: 'fix', pattern: /^fix (?<what>.+) in (?<where>[\w-]+)$/i },
  {
    verb: 'apply',
    pattern: /^apply the changes(?: (?:in|to) (?<where>[\w-]+))?$/i,
  },
  { verb: 'undo', pattern: /^undo that(?: in (?<where>[\w-]+))?$/i },
] as const

export interface Clause {
  verb: (typeof FORMS)[number]['verb']
  what: string
  where: string
  /** The clause as it was written. */
  text: string
}

/** For somebody who tries Jarn without a key. */
const WHAT_WORKS =
  'You can say "open Notes, then type milk into Notes", "send hello in Chat", "find the insurance PDF", "what does the screen say?" or "fix the failing test in shop".'

export const NEEDS_MODEL =
  'That needs a model. "Give Jarn a model" in README.md tells how to get one. Everything under "Examples" in Profile works without it.'

const SMALL_TALK: Record<string, string> = {
  greeting: 'Hello. Type "help" to see what you can say.',
  thanks: 'You are welcome.',
}

/** The answer to an ask for which the script has nothing to do. */
export function answerInWords(ask: string): string {
  if (/^(?:what can you do\b|help\W*$)/i.test(ask.trim())) return WHAT_WORKS
  return SMALL_TALK[matchIn(ask, SMALL_TALK_PHRASES)?.id ?? ''] ?? NEEDS_MODEL
}

export const unquoted = (text = '') => text.trim().replace(/^["“](.*)["”]$/s, '$1')

function parseClause(text: string): Clause | undefined {
  for (const { verb, pattern } of FORMS) {
    const groups = pattern.exec(text)?.groups
    if (groups) return { verb, what: unquoted(groups.what), where: unquoted(groups.where), text }
  }
  return undefined
}

/** Returns undefined unless every clause has a known form. */
export function parseClauses(sentence: string): Clause[] | undefined {
  const clauses = inKnownForms(sentence.trim().replace(/[.?!]$/, ''))
    .split(/,? (?:and )?then /i)
    .map(parseClause)
  return clauses.every((clause) => clause !== undefined) ? clauses : undefined
}
