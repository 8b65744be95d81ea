import { phrase } from '../../util/phrase-pattern.ts'
import { isCommand, isRemark } from './task-words.ts'

const READS = phrase`^(?:check|summari[sz]e|list|show|find|read|count|review|tell|watch|monitor)\b`
/** "London or paris" is one part, and "the mail or text Mara" are two. */
const NEXT_PART = phrase`
  ([,;:.!?]\s+(?:(?:and|or|but|then|plus)\s+)?|\s(?:and|then|but|plus|if (?:so|not)|[&+–—-])\s|\sor\s(?=\S+\s)|\s\()`
/** "Tell Mara that I'm late" sends a message, and "check me in" and "check off the milk" fill something in. */
const ACTS = phrase`^(?:tell (?!me\b)|check (?:me |us )?(?:in|out|off)\b)`

/** "The mail, calendar and Slack", "in Lyon, France". The last word of "check the request and confirm" is an order. */
const isNamed = (part: string, separator: string) =>
  !/\s/.test(part) &&
  !isCommand(part) &&
  (separator === ',' || (/^\p{Lu}/u.test(part) && !/^[;:.!?]/.test(separator)))

/**
 * Whether a task does nothing but read and tell the user. "Check the mail and text Mara what's new" also sends. A part that
 * can't be told counts as an act.
 */
export function onlyReads(task: string): boolean {
  // Every second entry is what separates two parts.
  const [first = '', ...others] = task.split(NEXT_PART).map((part) => part.trim())
  const reads = (part: string) => READS.test(part) && !ACTS.test(part)
  return (
    reads(first) &&
    others.every(
      (part, at) => at % 2 === 0 || reads(part) || isRemark(part) || isNamed(part, others[at - 1]!),
    )
  )
}
