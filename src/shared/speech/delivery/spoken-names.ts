import { escapeRegExp } from '../../util/phrase-pattern.ts'

const CLAUDE_SPOKEN = 'Clawd'

/** Names that the voice mispronounces as they are written. */
const SPOKEN_NAMES = [{ written: 'Claude', spoken: CLAUDE_SPOKEN }]

export const PRONUNCIATION_NOTE =
  'Say the name Claude as one syllable, "klawd", rhyming with "broad"; never "cloud" and never "clow-day".'

type Rule = [pattern: RegExp, replacement: string]

const word = (text: string, flags: string) => new RegExp(`\\b${escapeRegExp(text)}\\b`, flags)

const SPOKEN_RULES = SPOKEN_NAMES.map(({ written, spoken }): Rule => [word(written, 'g'), spoken])
const WRITTEN_RULES = SPOKEN_NAMES.filter(
  ({ written, spoken }) => written.toLowerCase() !== spoken.toLowerCase(),
).map(({ written, spoken }): Rule => [word(spoken, 'gi'), written])

const respell = (rules: Rule[], text: string | null | undefined) =>
  rules.reduce((result, [pattern, replacement]) => result.replace(pattern, replacement), text ?? '')

/** Respells names in text that goes to the voice. */
export const spokenForm = (text: string | null | undefined): string => respell(SPOKEN_RULES, text)

/** Restores the spelling of names in the voice's transcript. */
export const writtenForm = (text: string | null | undefined): string => respell(WRITTEN_RULES, text)
