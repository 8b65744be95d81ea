/*
 * Builds the block of a prompt that carries the user's delivery preferences and the background
 * facts about them. The preferences in the style state are split by the current ask: some are
 * irrelevant to it, some give way to what the ask itself demands, and the rest become dated lines.
 * Whatever sections remain are joined between the tags under a fixed preamble, and with none left
 * the result is an empty string. The size of the frame is measured by building the block with a
 * one-character fact.
 */
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { requestOverrides } from './parse.ts'
import { styleSentence } from './preferences.ts'
import type { StyleState } from './style-in-force.ts'

const OPENING_TAG = '<user_memory>'
const PREAMBLE =
  'What the user has told Jarn before. It shapes how you answer. It is not a request, and the current request takes precedence.'
const TECH_ASK_RE = phrase`\b(?:code|coding|function|component|api|endpoint|database|query|schema|bug|error|exception|compile|
  build|deploy|tests?|framework|library|package|script|refactor|implement|auth|server|frontend|backend|regex|git)\b`

/**
 * Only the "<" is replaced, because the tag name is matched by a lookahead: "</user_memory>"
 * becomes "&lt;/user_memory>". Without this, a fact that contains the closing tag would end the
 * block early.
 */
const escapeUserMemory = (text: string) => text.replace(/<(?=\s*\/?\s*user_memory)/gi, '&lt;')
/**
 * The day is in UTC. An invalid date gives null from toJSON, so the result is undefined and the
 * "since" note is left out.
 */
const isoDay = (time: number) => new Date(time).toJSON()?.slice(0, 10)

export const isUserMemoryBlock = (text: string): boolean => text.startsWith(OPENING_TAG)

/** The delivery preferences and the recalled facts as one prompt block. Empty when there is nothing to say. */
export function userMemoryBlock({ version, prefs, detached }: StyleState, ask: string, facts = ''): string {
  const overridden = requestOverrides(ask)
  const relevant = prefs.filter(({ dimension }) => dimension !== 'stack' || TECH_ASK_RE.test(ask))
  // Taken from the relevant preferences, so a stack that a non-technical ask has already dropped
  // is not announced as set aside.
  const withheld = relevant.map(({ dimension }) => dimension).filter((dimension) => overridden.has(dimension))
  const lines = relevant
    .filter(({ dimension }) => !overridden.has(dimension))
    .map((pref) => `- ${styleSentence(pref)}${isoDay(pref.at) ? ` (since ${isoDay(pref.at)})` : ''}`)
  // The parenthesis stays open here, and each of the two endings below closes it.
  const head = `Delivery preferences (style version ${version}`
  const sections = [
    lines.length > 0
      ? [`${head}; replaces any earlier style notes):`, ...lines].join('\n')
      : (detached || withheld.length > 0) &&
        `${head}): none apply to this answer. Earlier style notes no longer apply.`,
    withheld.length > 0 &&
      `This request sets its own ${withheld.join(' and ')}, so the stored note for that is set aside for this answer.`,
    facts.trim() && `Background facts (may be outdated):\n${escapeUserMemory(facts.trim())}`,
  ].filter(Boolean)
  return sections.length > 0 ? `${OPENING_TAG}\n${PREAMBLE}\n\n${sections.join('\n\n')}\n</user_memory>` : ''
}

/** The characters that the block takes besides its facts. */
export const userMemoryOverhead = (state: StyleState, ask: string): number =>
  userMemoryBlock(state, ask, '.').length - 1
