/*
 * Decides whether an ask wants several workers on one goal, and extracts that goal. Text with the
 * composer prefix is taken at its word, while free text must contain a crew marker and pass checks
 * for questions, negation and other meanings. The markers are then cut out, and what remains is
 * tidied into the goal.
 */
import { wordCount } from '../speech/word-count.ts'
import { oneLine } from '../util/one-line.ts'
import { phrase } from '../util/phrase-pattern.ts'
import { trimChars } from '../util/trim-chars.ts'
import { stripLeadFiller } from './lead-ins.ts'

export interface CrewAsk {
  goal: string
  source: 'composer' | 'phrase'
  /** "Three workers", when the user said how many. */
  workers?: string
}

export const CREW_COMPOSER_PREFIX = 'With a crew: '
const MAX_ASK_CHARS = 4000

const POLITE_RE = phrase`^(?:(?:can|could|would|will) you|I (?:want|need) you to)\s+(?:please\s+)?`
const QUESTION_RE = phrase`^(?:what(?:'s)?|which|who|why|how|when|where|is|are|does|did|do (?:I|you|we)|(?:can|should) (?:I|we)|explain|tell me)\b`

const COUNTED = phrase`\b(?:\d+|two|three|four|five|six) (?:agents|workers|jarns)\b`
const WORKERS = phrase`(?:a (?:team|bunch|couple) of|a few|several|multiple|\d+|two|three|four|five|six) (?:agents|workers|jarns)`
const CREW = phrase`(?:a|the|your) crew(?! (?:neck|members?|list|of)\b)|${WORKERS}`
const CREW_MARKERS = [
  phrase`\b(?:use|get|have|start|spin up|send|put) ${CREW}(?! (?:an?|the|my|our|some)\b)(?: to| on| and)?\b`,
  phrase`\b(?:with|using|as) ${CREW}\b(?! (?:who|that|which)\b)`,
  phrase`\bsplit (?:this|it|the work)(?: up)? (?:across|between|among) (?:${WORKERS}|agents|workers)\b`,
  phrase`\b(?:(?:jarn,? )?(?:work(?:ing)? )?in parallel)\b`,
  phrase`\b(?:all )?at the same time\b`,
]

/**
 * Tested on the text before the marker only, so the closing space ties the negation to it: "don't
 * use a crew" leaves "don't ".
 */
const NEGATED_RE = phrase`\b(?:don't|do not|not|never)(?: (?:want|need|have)(?: you)? to)? $`
const TOOLING_RE = phrase`\b(?:tests?|specs?|jobs?|builds?|threads?|quer(?:y|ies)|requests?|process(?:es)?|promises|workers?|resistors?|batteries)\b`
const SEVERAL_PARTS_RE = phrase`\S(?:,| and|;) \S|\b(?:each of|all (?:three|four|five)|both|these \w+)\b`
const PHYSICAL_RE = phrase`\b(?:press|hold|click|keys?|buttons?|play|open|show|see|windows?|screens?|meetings?|schedule|arrive|tomorrow|every)\b`

function tidyGoal(text: string): string {
  // Cutting out a marker can leave a space before punctuation or a stray "to" at the front. A goal
  // "on the parser" becomes "work on the parser".
  return trimChars(oneLine(text).replace(/ (?=[,.;](?: |$))/g, ''), ' ,;:.!?')
    .replace(/^(?:to|and) /i, '')
    .replace(/^on /i, 'work on ')
}

/** "In parallel" and "at the same time" mostly describe the work itself, not who does it. */
function meansSomethingElse(marker: string, text: string): boolean {
  // "Run the tests in parallel" has tooling and no parts, so it is no crew ask; "fix the tests and
  // update the docs" has two parts and passes.
  const hasParts = SEVERAL_PARTS_RE.test(text)
  if (/in parallel/i.test(marker)) return !/\bjarn\b/i.test(marker) && TOOLING_RE.test(text) && !hasParts
  return /same time/i.test(marker) && (PHYSICAL_RE.test(text) || !hasParts)
}

/** Reads an ask for a crew: several workers on one goal at once. */
export function crewAskOf(ask: string): CrewAsk | null {
  const said = ask.trim()
  if (said.length > MAX_ASK_CHARS) return null
  // The ask is already trimmed, so a lone prefix has lost its closing space and matches only a
  // trimmed prefix.
  const prefix = CREW_COMPOSER_PREFIX.trim()
  if (said.startsWith(prefix)) {
    const goal = tidyGoal(said.slice(prefix.length))
    return goal ? { goal, source: 'composer' } : null
  }

  const text = stripLeadFiller(said)
  const bare = text.replace(POLITE_RE, '')
  if (QUESTION_RE.test(bare) || (text.endsWith('?') && bare === text)) return null
  // List order decides, not position in the text: the first pattern that matches supplies the
  // marker.
  const marker = CREW_MARKERS.map((pattern) => pattern.exec(bare)?.[0]).find(Boolean)
  if (
    !marker ||
    NEGATED_RE.test(bare.slice(0, bare.indexOf(marker))) ||
    meansSomethingElse(marker, bare.replace(marker, ' '))
  )
    return null
  // All patterns are removed, so "use a crew to audit the site in parallel" loses both markers.
  const goal = tidyGoal(CREW_MARKERS.reduce((rest, pattern) => rest.replace(pattern, ' '), bare))
  const workers = COUNTED.exec(marker)?.[0]
  // A phrase needs a goal of two words, so "use a crew to refactor" gives null, while the composer
  // accepts "refactor" alone.
  return wordCount(goal) >= 2 ? { goal, source: 'phrase', ...(workers && { workers }) } : null
}
