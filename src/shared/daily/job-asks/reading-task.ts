import { phrase } from '../../util/phrase-pattern.ts'
import { ONLY_READS } from '../job-wording.ts'
import { isCommand, isRemark } from './task-words.ts'

const NEXT_PART = phrase`[,;:.!?]\s+(?:and\s+)?|\s(?:and|then|but|plus|if (?:so|not)|[&+–—-])\s|\s\(`
/** "Tell Mara that I'm late" sends a message, and "check me in" and "check off the milk" fill something in. */
const ACTS = phrase`^(?:tell (?!me\b)|check (?:me |us )?(?:in|out|off)\b)`

/** "The mail and my calendar", "in Lyon, France" */
const isNamed = (part: string) => !/\s/.test(part) && !isCommand(part)

/**
 * Whether a task does nothing but read and tell the user. "Check the mail and text Mara what's new" also sends. A part that
 * can't be told counts as an act.
 */
export function onlyReads(task: string): boolean {
  const [first = '', ...others] = task.split(NEXT_PART).map((part) => part.trim())
  const reads = (part: string) => ONLY_READS.test(part) && !ACTS.test(part)
  return reads(first) && others.every((part) => reads(part) || isRemark(part) || isNamed(part))
}
