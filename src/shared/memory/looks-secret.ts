import { SENSITIVE_VALUE_SHAPE } from '../redaction/redact.ts'
import { maskSecrets } from '../redaction/scrub/shapes.ts'
import { phrase } from '../util/phrase-pattern.ts'

const WHEREABOUTS = phrase`(?:in|on|at|under|inside|kept|stored|saved|written|managed|not|the same|expired)\b`

/** "My wifi password is hunter2", but not "My password is in the keychain". */
const STATED_SECRET_RE = phrase`\b(?:pass(?:word|phrase|code)|pin(?: code| number)?|cvv|(?:api|access|secret|private) (?:key|token))
  (?: (?:for|of|to) [^.,]{1,40}?)? is (?!${WHEREABOUTS})\S`

/**
 * Whether a text holds a key, a token, a password or a card number. Unlike the log's test of the same name, it
 * accepts mail addresses and home paths, which memory must keep.
 */
export const looksSecret = (text: string): boolean =>
  maskSecrets(text, '') !== text || STATED_SECRET_RE.test(text) || SENSITIVE_VALUE_SHAPE.test(text)
