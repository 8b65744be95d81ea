import { REDACTED, SENSITIVE_VALUE_SHAPE } from '../redaction/redact.ts'
import { mapMatches, maskBesideLinks } from '../redaction/scrub/links.ts'
import { MEETING_PASSCODE, maskSecrets, maskSecretsForUser, NOT_IN_UUID } from '../redaction/scrub/shapes.ts'
import { phrase } from '../util/phrase-pattern.ts'

/** What the user reads when they ask to remember a secret. */
export const SECRET_LINE =
  'That looks like a password or key, which I never keep in memory. A password manager is the place for it.'

const SECRET = phrase`\b(?:pas+ ?wor[dt]|pass(?:phrase|code)|pwd?|pin(?: code| number)?|cv[vc]|(?:api|access|secret|private) (?:key|token)|
  (?:seed|recovery) phrase|wi-?fi (?:code|key)|(?:security|verification|recovery|backup|2fa|one-time) code|
  ssn|social security number)`
/** May stand before the password, as in "my password is still sunshine", or before what describes it. */
const ADVERB = phrase`now|still|also|just|only|very|always|never|usually|probably|really|actually`
/** Describes a password only at the end of a clause, because "correct horse battery staple" is one. */
const DESCRIPTION = phrase`
  (?:right|correct|strong|safe|secure|fine|good|old|known|shared|hidden|visible|broken|locked|blocked|disabled|rejected|
  accepted|hacked|case[ -]sensitive|annoying|what|(?:\d+|four|six|eight) (?:digits|characters|letters)(?: long)?|the \w+ (?:one|time))
  (?=[.,;!?]|$| (?:and|but|so|for|to|on|in|at|by|with|again|enough|I|you|we)\b)`
/**
 * What follows "my password is" without being the password. A whole word only, as "missing-piece" may be one. "Not
 * hunter2 but hunter3" holds two.
 */
const NOT_A_VALUE = phrase`(?:${DESCRIPTION}|(?:${ADVERB}|in|on|at|under|inside|with|from|kept|stored|saved|written|printed|managed|
  not(?! \S*\d)|the same|expired|changed|reset|required|needed|missing|wrong|incorrect|invalid|too|sent|gone|lost|
  somewhere|better|worse|important|being|(?:going|about|due|supposed|up) to|none of|valid (?:for|until|once)|no longer|
  (?:easy|hard|impossible) to|longer than|weak|leaked|stolen)(?=[.,;!?]?(?:\s|$))|\[)`
/** What follows "password" in a phrase that names no password, as in "password problems" or "the password you know". */
const NO_PASSWORD = phrase`(?:managers?|protect\w*|resets?|fields?|auth\w*|hints?|rules?|changes?|problems?|issues?|settings?|
  polic(?:y|ies)|length|recovery|requirements?|prompts?|pages?|forms?|lists?|generators?|strength|
  expire[sd]?|works?|fail(?:s|ed)|instead|again|only|and|then|or|on|for|in|from|to|at|please|something|you|I|we|that|
  which)\b|\[|${NOT_A_VALUE}`
/** Ends with the sentence, or before the words that usually go on with it. */
const VALUE =
  /"[^"]+"|“[^”]+”|[^\s"“”]*[^\s"“”,;.](?:(?<![!?]) (?!(?:then|for|to|on|in|and(?! \S*\d))\b)[^\s"“”]*[^\s"“”,;.])*/
const WHOSE = phrase`(?:my|our|the|a) (?:\S+ ){0,3}?`

// In each pattern the first group stays and the second is the secret.
const CARD_NUMBER = new RegExp(
  String.raw`()((?<!\d)(?=\d)${NOT_IN_UUID}(?:3[47]\d{2}[ -]?\d{6}[ -]?\d{5}|[3-6]\d{3}(?:[ -]?\d{4}){3}|\d{3}-\d{2}-\d{4})(?!\d))`,
  'gi',
)
const STATED_SECRETS = [
  // Often dictated with commas between its words.
  phrase`((?:seed|recovery) phrase(?: (?:for|of|to) [^.,:]{1,40}?)?(?: is|:) )(?!${NOT_A_VALUE})((?:[^\s,.]+,? ){3,}[^\s,.]+)`,
  phrase`(${SECRET}(?:s? (?:for|of|to|at|on|in|I use|you need) ?(?:[^.,]|\.(?=\w)){0,40}?)?(?:s? (?:is|are|was|(?:will|should) be)|[\x27\u2019]s)(?: ${ADVERB})?:?\s+)(?!${NOT_A_VALUE})(${VALUE})`,
  phrase`(${SECRET}\b[^.?!\n]{0,60}?(?:[,:;.?!] (?:it's|it is)|(?:[,:;.?!]| and| but) (?:(?:the )?(?:new|old|other)|my \w+) one (?:is|was)) )(?!${NOT_A_VALUE})(${VALUE})`,
  phrase`(\b(?:changed?|set|reset|updated?) (?:my|our|the|his|her|their|\S+[\x27\u2019]s|an?(?=[^.,]{0,80} to \S*\d)) (?:\S+ ){0,3}?${SECRET}(?: (?:for|on|of|from) [^.,]{1,40}?)? to )(?!(?:an?|the|its|my|something|one|be|never|expire)\b)(${VALUE})`,
  phrase`(\b(?:changed?|updated?) (?:\S+ ){1,4}?${SECRET} from )(?!(?:an?|the|its|my)\b)([^\s"“”]+)(?= to )`,
  phrase`(\b(?:pw|(?:user(?:name)?|log ?in)\b(?:[^.\n]|\.(?=\w)){1,60}? pass) ?[:=] ?)(?!${NOT_A_VALUE})([^\s"“”,;]+)`,
  phrase`(\b(?:pass(?:word|phrase|code)|cv[vc]|pwd?) )(?!1password)(?=\S*\d)([^\s"“”]{3,})`,
  phrase`((?:passwort|kennwort|mot de passe|contrase[ñn]a|\bpin) (?:(?:für|vom|von|im|pour|du|de|para|del) (?:[^\s.,]+ ){1,3})?(?:ist|lautet|est|es) )(?=\S*\d)([^\s"“”]{3,}[^\s"“”,;.!?])`,
  phrase`(\b(?:with|remember|save|(?:user(?:name)?|log ?in|as) \S+?,?(?: and)?) (?:(?:the|my) )?password )(?!${NO_PASSWORD})(${VALUE})`,
  phrase`(^(?:my|our) (?:\S+ ){0,3}?password )(?!${NO_PASSWORD})([^\s"“”]+)$`,
  phrase`(\b(?:my|our|the) (?:\S+ )?pin |\bpin (?:code|number):? )(\d{4,8})\b`,
  // "Pin 2024 goals to the top" is no such number.
  phrase`(\bpin:? )(\d{4,8})(?=["”.,;!?]|$| (?:and|then|for|on|in)\b)`,
  phrase`((?:^|[\s"“]))(?!(?:what|where|which|who|how|why|when|this|that|it|here|there)\b)([^\s"“”]+)(?=["”]? is (?:my|our|the) (?:\S+ ){0,3}?${SECRET}(?: (?:for|of|to) |[.,!"”]|$))`,
  phrase`(\b(?:use|enter|type|choose|take) )(?!(?:it|this|that|these|my|the|an?|your|his|her|their|our|something|anything)\b)(${VALUE})(?= as (?:${WHOSE})?${SECRET}(?: (?:for|of|to|on|in|and|then) |[.,;!?"”]|$))`,
].map((pattern) => new RegExp(pattern, 'gi'))

/** Each of the patterns needs one of these. Compiling them takes 30 ms, which most texts are thus spared. */
const SECRET_CUE = /pas|kennwort|contrase|pw|pin|cv[vc]|key|token|phrase|code|ssn|social security|\d{3}/i

const maskStated = (text: string, pattern: RegExp) => text.replace(pattern, `$1${REDACTED}`)
const maskCards = (text: string) => maskStated(text, CARD_NUMBER)
const maskTold = (text: string, cards: (text: string) => string) =>
  SECRET_CUE.test(text) ? cards(STATED_SECRETS.reduce(maskStated, text)) : text

/** Masks keys and tokens, and the passwords and card numbers that people write in a sentence. */
export const maskToldSecrets = (text: string): string => maskSecrets(maskTold(text, maskCards), REDACTED)

/** The same for a text that the user gets back: its links still work, and so do its invitations. */
export const maskToldSecretsForUser = (text: string): string =>
  mapMatches(
    text,
    MEETING_PASSCODE,
    (invitation) => invitation,
    (part) =>
      maskSecretsForUser(
        maskTold(part, (told) => maskBesideLinks(told, maskCards)),
        REDACTED,
      ),
  )

/**
 * The passwords and card numbers that a sentence tells, without quotes. The first word of each and those with a digit
 * stand alone too, because the others may belong to the sentence: "with password hunter2 at the shop".
 */
export const toldSecrets = (text: string): string[] =>
  (SECRET_CUE.test(text) ? [...STATED_SECRETS, CARD_NUMBER] : []).flatMap((pattern) =>
    [...text.matchAll(pattern)].flatMap(([, , stated = '']) => {
      const secret = stated.replace(/^["“]|["”!?]+$/g, '')
      return [secret, ...secret.split(' ').filter((word, at) => at === 0 || /\d/.test(word))]
    }),
  )

/**
 * Whether a text holds a key, a token, a password or a card number. Unlike the log's test of the same name, it
 * accepts mail addresses and home paths, which memory must keep.
 */
export const looksSecret = (text: string): boolean =>
  maskSecretsForUser(text, '') !== text ||
  maskToldSecretsForUser(text) !== text ||
  maskBesideLinks(text, (part) => part.replace(SENSITIVE_VALUE_SHAPE, '')) !== text

/** Whether the reply to a question may be a password and nothing else. "Where should I pin it?" asks for none. */
export const asksForSecret = (question: string): boolean =>
  phrase`(?<!\b(?:I|to|you) )${SECRET}s?\b(?! managers?\b)`.test(question)
