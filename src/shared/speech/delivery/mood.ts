import { oneLine } from '../../util/one-line.ts'
import { phrase } from '../../util/phrase-pattern.ts'

export type DeliveryMood = 'neutral' | 'serious_confirm' | 'calm_error' | 'excited' | 'playful' | 'warm'

const SERIOUS_CONFIRM_RE = phrase`
  \b(?:are you sure|please confirm|permanently|irreversibl[ey]|(?:can't|cannot) be undone|
  (?:should|shall|want me to|okay to|ok to)(?: I)? (?:delete|erase|remove|overwrite|send|pay|buy|publish))\b`
const CALM_ERROR_RE = phrase`
  \b(?:sorry|couldn't|could not|can't(?! wait)|cannot|unable|wasn't able|didn't work|failed|went wrong|errors?|
  timed out|unfortunately)\b`
const EXCITED_RE = phrase`\b(?:congrat(?:s|ulations)|(?:great|good) news|awesome|amazing|fantastic|woo+hoo+|nailed it|can't wait)\b`
const PLAYFUL_RE = phrase`\b(?:ha(?:ha)+|just kidding|fun fact|plot twist|ta-?da|oops|whoops|knock,? knock)\b`
const WARM_RE = phrase`
  ^(?:hi|hey|hello)\b|
  \b(?:good (?:morning|afternoon|evening|night)|welcome|thank you|thanks|(?:glad|happy) to|take care|my pleasure)\b`

/** In order of precedence. */
const MOOD_PATTERNS: [DeliveryMood, RegExp][] = [
  ['serious_confirm', SERIOUS_CONFIRM_RE],
  ['calm_error', CALM_ERROR_RE],
  ['excited', EXCITED_RE],
  ['playful', PLAYFUL_RE],
  ['warm', WARM_RE],
]

const CUES: Partial<Record<DeliveryMood, string>> = {
  warm: ' Vocal tone: warm and welcoming.',
  excited: ' Vocal tone: upbeat and enthusiastic.',
  calm_error: ' Vocal tone: calm, steady, and reassuring.',
  serious_confirm: ' Vocal tone: clear, calm, and deliberate.',
  playful: ' Vocal tone: light and playful.',
}

export function inferDeliveryMood(text: string): DeliveryMood {
  const line = oneLine(text)
  return MOOD_PATTERNS.find(([, pattern]) => pattern.test(line))?.[0] ?? 'neutral'
}

/** Returns a sentence to append to the voice's instructions, with its leading space. */
export const moodDeliveryCue = (mood: DeliveryMood): string => CUES[mood] ?? ''

/** Returns a sentence to append to the voice's instructions, with its leading space. */
export function timeOfDayVocalCue(date = new Date()): string {
  const hour = date.getHours()
  if (hour < 5 || hour >= 22) return ' Time-of-day vibe: cozy, calm, low-key late-night friend energy.'
  if (hour < 11) return ' Time-of-day vibe: bright, easygoing morning coffee chat energy.'
  if (hour < 17) return ' Time-of-day vibe: upbeat, crisp daytime buddy energy.'
  return ' Time-of-day vibe: relaxed, warm evening hangout energy.'
}
