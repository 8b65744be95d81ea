import { REDACTED, SENSITIVE_VALUE_SHAPE } from '../redaction/redact.ts'
import { maskSecrets } from '../redaction/scrub/shapes.ts'
import { phrase } from '../util/phrase-pattern.ts'

const SECRET = phrase`\b(?:pass(?:word|phrase|code)|pin(?: code| number)?|cv[vc]|(?:api|access|secret|private) (?:key|token)|(?:seed|recovery) phrase|wi-?fi (?:code|key))`
/** What follows "my password is" without being the password. */
const NOT_A_VALUE = phrase`(?:in|on|at|under|inside|kept|stored|saved|written|managed|not|the same|expired|changed|reset|required|
  needed|missing|wrong|incorrect|invalid|too)\b|\[`
const VALUE = /[^\s"“”]+(?: (?!(?:then|for|to|on|in|and(?! \S*\d)) )[^\s"“”,;]+)*/

// In each pattern the first group stays and the second is the secret.
const STATED_SECRETS = [
  phrase`(${SECRET}(?:s? (?:for|of|to) [^.,]{1,40}?)?(?:s? (?:is|are|was)|[\x27\u2019]s) (?:now )?)(?!${NOT_A_VALUE})(${VALUE})`,
  phrase`(\b(?:pass(?:word|phrase|code)|cv[vc]) )(?!1password)(?=\S*\d)([^\s"“”]{3,})`,
  phrase`(\b(?:pin (?:code|number)|(?:my|our|his|her|their) (?:\S+ ){0,2}pin) )(\d{4,8})\b`,
  phrase`((?:^|[\s"“]))(?=\S*\d)([^\s"“”]+)(?= is (?:my|our|the) (?:\S+ ){0,3}?${SECRET}(?: (?:for|of|to) |[.!"”]|$))`,
  /()((?<!\d)(?:3[47]\d{2}[ -]?\d{6}[ -]?\d{5}|[3-6]\d{3}(?:[ -]?\d{4}){3}|\d{3}-\d{2}-\d{4})(?!\d))/,
].map((pattern) => new RegExp(pattern, 'gi'))

/** Masks keys and tokens, and the passwords and card numbers that people write in a sentence. */
export const maskToldSecrets = (text: string): string =>
  STATED_SECRETS.reduce(
    (masked, pattern) => masked.replace(pattern, `$1${REDACTED}`),
    maskSecrets(text, REDACTED),
  )

/**
 * Whether a text holds a key, a token, a password or a card number. Unlike the log's test of the same name, it
 * accepts mail addresses and home paths, which memory must keep.
 */
export const looksSecret = (text: string): boolean =>
  maskSecrets(text, '') !== text || maskToldSecrets(text) !== text || SENSITIVE_VALUE_SHAPE.test(text)
