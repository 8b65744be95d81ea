import { phrase } from '../../../shared/util/phrase-pattern.ts'

const GOES_ON_RE = phrase`
  \b(?:the (?:rest|remaining|others?)|what(?:'s| is| was|ever(?:'s| is)) (?:still )?(?:left|missing|open|unfinished)|unfinished|
  (?:left|still) (?:to do|to be done|over|undone|open)|where (?:you|we|I) (?:left off|stopped|were)|
  what you (?:were doing|(?:started|began|stopped)))\b|
  ^(?:(?:please|now|okay|ok|then|and|jarn|can you|could you)[, ]+)*(?:finish|complete|continue|resume|carry on|go on|keep going)\b`

/** Whether an ask may go on with something that an earlier one left undone, as "do the rest" does. */
export const mayContinueWork = (ask: string): boolean => GOES_ON_RE.test(ask.trim())
