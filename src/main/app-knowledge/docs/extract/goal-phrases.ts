/*
 * Makes up to four distinct phrases from an action and its other names, leaving out those that are
 * too short or look suspect.
 */
import { cleanInline } from '../../../../shared/page-text/markup.ts'
import { stripMd } from '../../../../shared/page-text/strip-markdown.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { isSuspect } from '../../suspect-text.ts'
import { CAPS } from './caps.ts'

const PHRASE_MIN = 3
const PHRASES_MAX = 4

/** How people may ask for an action, in lower case. */
export function goalPhrases(action: string, others: readonly string[] = []): string[] {
  // Lower case is needed before the prefixes below are matched: "How to Mask a Layer (Mac only)"
  // becomes "how to mask a layer".
  const base = cutCharsSafe(stripMd(action).replace(/ ?\([^()]*\) ?/g, ' '), CAPS.goal).toLowerCase()
  const phrases = new Set<string>()
  const cutOthers = others.map((other) => cutCharsSafe(stripMd(other), CAPS.goal))
  // The action leads, so the final cut falls on the other names.
  for (const text of [base, base.replace(/^(?:to|how to|use|using) /, ''), ...cutOthers]) {
    const phrase = trimEndChars(cleanInline(text).toLowerCase(), '.:; ')
    if (phrase.length >= PHRASE_MIN && !isSuspect(phrase)) phrases.add(phrase)
  }
  return [...phrases].slice(0, PHRASES_MAX)
}
