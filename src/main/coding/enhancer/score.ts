/**
 * Rates a prompt by its form alone: it starts at 50 and adds or subtracts points for length, vague
 * words, a leading verb and exact values, each counted once however often it occurs.
 */
const VAGUE = /\b(?:beautiful|nice|good|great|modern|sleek|clean)\b/i
const STARTS_WITH_VERB = /^(?:Add|Create|Build|Fix|Update|Change|Implement|Remove)/i
const EXACT_VALUE = /#[\da-f]{3,6}|\d(?:px|rem)/i

/**
 * From 30 to 80 characters there are no points, and from 81 to 150 there are 15.
 */
function lengthPoints(length: number): number {
  if (length < 15) return -30
  if (length < 30) return -15
  if (length > 150) return 25
  return length > 80 ? 15 : 0
}

/** How precise a prompt looks, from 0 to 100. */
export function calculateBasicScore(prompt: string): number {
  const text = prompt.trim()
  // The sum runs from 50 - 30 - 10 = 10 to 50 + 25 + 15 + 15 = 105, so with these points only the
  // upper limit takes effect.
  const score =
    50 +
    lengthPoints(text.length) -
    (VAGUE.test(text) ? 10 : 0) +
    (STARTS_WITH_VERB.test(text) ? 15 : 0) +
    (EXACT_VALUE.test(text) ? 15 : 0)
  return Math.max(0, Math.min(100, score))
}
