import { normText } from '../../util/norm-text.ts'
import { phrase } from '../../util/phrase-pattern.ts'
import { stripAudioTags } from '../audio-tags.ts'

/** Returns a key that is equal for lines that differ only in case, punctuation or audio tags; "" without words. */
export const normalizeSpeechKey = (line: string): string =>
  normText(stripAudioTags(line).replace(/['’]/g, ''))

const ACK_RE = phrase`
  ^(?:(?:ok(?:ay)?|alright|all right|sure(?: thing)?|got it|(?:im )?on it|you got it|will do|right away|of course|
  no problem|(?:one|just a|give me a) (?:sec(?:ond)?|moment)|hang on|working on it|let me (?:check|see|look|take a look)|
  (?:checking|looking)(?: now)?)(?: |$)){1,3}$`

/** Whether a line only says that the ask was heard, such as "Okay, on it." */
export const isShortAckPhrase = (line: string): boolean => ACK_RE.test(normalizeSpeechKey(line))
