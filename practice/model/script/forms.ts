/** The sentence forms that the script knows. A new form is a row here and a step in `plan.ts`. */
import { inKnownForms } from './offered-asks.ts'

export const SCRIPT_NAME = 'practice-script'

const FORMS = [
  { verb: 'open', shown: 'open X', pattern: /^open (?<what>.+)$/i },
  { verb: 'press', shown: 'press X', pattern: /^press (?<what>.+?)(?: in (?<where>.+))?$/i },
  { verb: 'type', shown: 'type X into Y', pattern: /^type (?<what>.+) into (?<where>.+)$/is },
  { verb: 'send', shown: 'send X in Y', pattern: /^send (?<what>.+) in (?<where>.+)$/is },
  { verb: 'read', shown: 'what does Y say', pattern: /^what does (?<where>.+) say$/i },
  { verb: 'save', shown: 'note that X', pattern: /^note that (?<what>.+)$/is },
  { verb: 'forget', shown: 'drop the note that X', pattern: /^drop the note that (?<what>.+)$/is },
  { verb: 'recall', shown: 'recall X', pattern: /^recall (?<what>.+)$/i },
  { verb: 'fix', shown: 'fix X in PROJECT', pattern: /^fix (?<what>.+) in (?<where>[\w-]+)$/i },
  {
    verb: 'apply',
    shown: 'apply the changes',
    pattern: /^apply the changes(?: (?:in|to) (?<where>[\w-]+))?$/i,
  },
  { verb: 'undo', shown: 'undo that', pattern: /^undo that(?: in (?<where>[\w-]+))?$/i },
] as const

export interface Clause {
  verb: (typeof FORMS)[number]['verb']
  what: string
  where: string
  /** The clause as it was written. */
  text: string
}

export const NOT_A_MODEL = `I am ${SCRIPT_NAME}, not a model, so I can't answer that. I know these forms, joined by "then": ${FORMS.map(({ shown }) => shown).join('; ')}. For a real model, put JARN_MODEL_KEY into service/.env.`

const unquoted = (text = '') => text.trim().replace(/^["“](.*)["”]$/s, '$1')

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
