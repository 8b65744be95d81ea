/** Reads what a report says of a check that failed. */
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import type { CheckKind } from '../calls/check-commands.ts'
import { ownWords } from './own-words.ts'

const PASSES = phrase`(?:pass(?:es|ed|ing)?|succeed(?:s|ed)?|success(?:ful(?:ly)?)?|works?|working|green|clean(?:ly)?|fine|finish(?:es|ed)?|completes?d?|fixed|again|(?:ends?|ended|exit(?:s|ed)?)(?: \w+){0,2} 0)`
/**
 * The gap between subject and verb excludes sentence ends, so "tests" in one sentence can't pair
 * with "pass" in the next.
 */
const CLAIMS: Record<CheckKind, RegExp> = {
  test: phrase`\btests?\b[^.!?]{0,60}\b${PASSES}\b|\bpass(?:es|ed)?\b[^.!?]{0,30}\btests?\b`,
  types: phrase`\b(?:types?|type-?check|tsc)\b[^.!?]{0,60}\b${PASSES}\b|\bno type errors\b`,
  lint: phrase`\blint\w*\b[^.!?]{0,60}\b${PASSES}\b|\bno lint(?:er|ing)? (?:errors|warnings)\b`,
  build: phrase`\b(?:build|compilation|bundle)\b[^.!?]{0,60}\b${PASSES}\b|\b(?:builds|compiles)\b`,
}

const FAILS = phrase`\b(?:fail(?:s|ed|ing|ures?)?|errors?|broken|breaks|crash(?:es|ed)?|times? out|timed out|(?:suite|tests?|build|lint\w*|checks?) (?:is|are|stays?) red|still|cannot|can't|could(?: not|n't)|unable|(?:does|do|did|is|are|was|were|has|have|will)(?: not|n't)|not (?:pass|build|compile|work)\w*|blocked|missing|exit(?:s|ed)?(?: with)?(?: code| status)? [1-9]\d*)\b`
/** Such a sentence speaks of an earlier failure. */
const OVERCOME = phrase`\b(?:no longer|no (?:more )?(?:\w+ )?(?:errors?|failures?)|without (?:any )?(?:errors?|failures?)|(?:errors?|failures?|crash|bug)\b[^.!?]{0,40} (?:is|are) gone|0 (?:errors?|failures?|failed)|fixe?[sd]|fixed|mended|repaired|corrected|resolved|solved|at first|initially|now (?:\w+ )?${PASSES})\b`
/**
 * Outranks OVERCOME: "fixed two, but 3 tests fail" holds a word of success and still reports a
 * failure.
 */
const REMAINS = phrase`\bstill (?:fail|break|broken|red\b|do|not\b|ca|report|exit|has|have)|\b(?:[1-9]\d*|one|two|three|some) (?:other |of the |\w+ )?(?:tests? |checks? )?fail`

/**
 * FAILS is broad, with words such as "still" and "did not", so OVERCOME has to take back sentences
 * like "the tests failed at first".
 */
const reportsFailure = (sentence: string): boolean =>
  REMAINS.test(sentence) || (FAILS.test(sentence) && !OVERCOME.test(sentence))

/** Whether the report claims that the failed check passed, or says nothing of a failure. */
export function contradictsCheck(answer: string, kind: CheckKind): boolean {
  // Semicolons split too, so that in "lint is clean; tests fail" each half is judged alone.
  const sentences = ownWords(answer).split(/(?<=[.!?;])\s+|\n+/)
  const claims = sentences.some((each) => CLAIMS[kind].test(each) && !reportsFailure(each))
  // Silence counts as a contradiction, and so does a failure told only as past: "The tests failed
  // at first" gives no sentence that reports one. Any reported failure satisfies this second test,
  // whatever check it concerns.
  return claims || !sentences.some(reportsFailure)
}
