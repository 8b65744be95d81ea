import { PROGRAM_PART } from '../../../../shared/connectors/program-part.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'

export interface ConnectorAskMatch {
  /** The id in the connector catalog. */
  service: string
  name: string
  verb: 'read' | 'write'
}

export interface ReadRule {
  service: string
  name: string
  /** The words for the service. */
  word: RegExp
  /** The ask names the service and something in it. */
  named: RegExp
  /** The ask is about what the service's things are, which is never a read. */
  explainer: RegExp
  /** The ask is about the user's own program. */
  program: RegExp
}

export interface WriteRule {
  service: string
  name: string
  re: RegExp
}

/** Builds one way of naming a service from its word and its nouns. */
export type Naming = (word: RegExp, nouns: RegExp) => RegExp

export const PLACE: Naming = (word) => phrase`\b(?:in|on|from|inside|across|at) (?:my |our )?${word}\b`
export const NOUN: Naming = (word, nouns) => phrase`\b${word} ${nouns}\b`
export const SEARCH_IN: Naming = (word) => phrase`^search (?:my |our )?${word} (?:for|about)\b`
export const ADDED_TO: Naming = (word) =>
  phrase`\b(?:added|uploaded|saved|posted|shared) to (?:my |our )?${word}\b`
export const MINE: Naming = (word) => phrase`\b(?:my|our) ${word}\b`
export const USUAL_NAMINGS = [PLACE, NOUN, SEARCH_IN, ADDED_TO]

function explainerFor(word: RegExp, nouns: RegExp): RegExp {
  return phrase`
    ^(?:(?:what's|what is|what are|(?:how|why) (?:do|does)) (?:an? |the )?${word} ${nouns}(?: (?:work|mean|matter|do|for|used for))?|
    what (?:do|does) (?:an? )?${word} ${nouns} (?:mean|do|stand for)|
    tell me (?:about|what|how) (?:an? )?${word} ${nouns}(?: (?:are|is|mean|do|work))?)$`
}

/** Reads a list such as "ticket+, backlog", in which "+" allows a final "s". */
export const anyOf = (list: string): RegExp =>
  phrase`${list.split(/,\s+/).map((words) => words.replace('+', 's?'))}`

interface Words {
  /** The display name in lower case, unless given. */
  word?: string
  nouns: string
}

export function readRule(
  service: string,
  name: string,
  { word = name.toLowerCase(), nouns, namings = USUAL_NAMINGS }: Words & { namings?: Naming[] },
): ReadRule {
  const [wordRe, nounsRe] = [anyOf(word), anyOf(nouns)]
  const named = new RegExp(namings.map((naming) => naming(wordRe, nounsRe).source).join('|'))
  return {
    ...{ service, name, word: wordRe, named },
    explainer: explainerFor(wordRe, nounsRe),
    program: phrase`\b${wordRe} ${PROGRAM_PART}\b`,
  }
}

export function writeRule(
  service: string,
  name: string,
  { word = name.toLowerCase(), nouns }: Words,
): WriteRule {
  const [wordRe, nounsRe] = [anyOf(word), anyOf(nouns)]
  const re = phrase`
    ^(?:create|make|add|start|write|draft|new|file|insert|put) (?:an? )?(?:new )?
    (?:${wordRe}(?: [\w-]+){0,2} ${nounsRe}|${nounsRe} (?:to|in|into|on) (?:my |our |the )?${wordRe})\b`
  return { service, name, re }
}

export function firstRead(rules: readonly ReadRule[], text: string): ConnectorAskMatch | null {
  const rule = rules.find(
    ({ word, named, explainer, program }) =>
      word.test(text) && named.test(text) && !explainer.test(text) && !program.test(text),
  )
  return rule ? { service: rule.service, name: rule.name, verb: 'read' } : null
}

export function firstWrite(rules: readonly WriteRule[], text: string): ConnectorAskMatch | null {
  const rule = rules.find(({ re }) => re.test(text))
  return rule ? { service: rule.service, name: rule.name, verb: 'write' } : null
}
