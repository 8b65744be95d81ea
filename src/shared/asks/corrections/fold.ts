import { wordCount } from '../../speech/word-count.ts'
import { phrase } from '../../util/phrase-pattern.ts'
import { isTaskLike } from '../ask-shapes.ts'
import { imperativeOf } from '../imperative.ts'
import { classifyOfferRisk } from '../offer-risk.ts'
import { hasVerbHead } from '../verbs.ts'
import { REJECTION_ONLY_RE } from './leads.ts'
import { mergeWithOriginal } from './merge.ts'
import { type CorrectionOptions, replaceObject } from './replace-object.ts'

const MAX_FRAGMENT_WORDS = 3

/** After "delete the report", these are asks of their own: "some jazz", "weather tomorrow", "5 minute timer". */
const OWN_ASK_RE = phrase`
  ^(?:some .+|(?:(?:an? )?\S+[ -](?:minute|hour) )?(timer)(?: for .+)?|
  (weather|forecast|news|music|traffic)(?: (?:in|for|on|today|tonight|tomorrow|this|next|now)\b.*)?)[.!?]*$`

/** An ask that deletes would otherwise delete something else. */
function isOwnAsk(original: string, stripped: string): boolean {
  const found = OWN_ASK_RE.exec(stripped)
  const topic = found?.[1] ?? found?.[2]
  const goesOn = topic !== undefined && original.toLowerCase().includes(topic.toLowerCase())
  return found !== null && !goesOn && classifyOfferRisk(imperativeOf(original)).risk === 'destructive'
}

/** Whether what follows a correction lead only points back at the original ask. */
export const onlyPointsBack = (stripped: string): boolean =>
  /^(?:(?:that|it|this|so|the same)[.!?]*)?$/i.test(stripped)

/** A merge would turn "delete the report" and "no, archive it" into an ask to do both. */
function correctedCommand(original: string, stripped: string): string {
  const command = imperativeOf(original)
  const merged = mergeWithOriginal(stripped, original)
  const keepsRiskyCommand = merged.endsWith(` and ${command}`) && classifyOfferRisk(command).risk !== 'safe'
  return keepsRiskyCommand ? `${command} (correction: ${stripped})` : merged
}

/** Folds a correction, given without its lead, into the ask that it corrects. */
export function foldCorrection(original: string, stripped: string, options: CorrectionOptions): string {
  if (onlyPointsBack(stripped)) return imperativeOf(original)
  const isTask = isTaskLike(original)
  if (REJECTION_ONLY_RE.test(stripped))
    return isTask ? `${imperativeOf(original)} (a different one than the last)` : stripped
  if (hasVerbHead(stripped)) return isTask ? correctedCommand(original, stripped) : stripped
  if (isOwnAsk(original, stripped)) return stripped
  const replaced = replaceObject(original, stripped, options)
  if (replaced) return replaced
  // "Tomorrow" says nothing without the question that it corrects, while "some music" is an ask of its own.
  const isFragment = wordCount(stripped) <= MAX_FRAGMENT_WORDS && !/^some /i.test(stripped)
  if (isTask || isFragment) return `${imperativeOf(original)} (${stripped})`
  return stripped
}
