/*
 * Rewrites spoken signs as symbols by passing the text through a fixed chain of replacements, each
 * working on the result of the one before. Site names and domains are written first, because an
 * email is recognised by the finished domain after "at". File names, flags and underscores come
 * before slashes, so that a path can take in finished names. Arrows wait until the other code
 * signs are in place, since those help to show that the text is code. Words that fit no rule pass
 * through as heard.
 */
import { splitWord } from '../words.ts'

const EXT_ALT =
  'tsx|ts|jsx|json|js|mjs|py|rb|rs|swift|java|kt|cpp|css|scss|html|md|txt|csv|pdf|png|jpg|svg|yaml|yml|toml|xml|sql|sh|env|docx|xlsx|zip|gitignore'
const TLD_ALT = 'com|org|net|io|ai|dev|app|co|edu|gov|uk|de'
/**
 * Ordinary words that may not become part of a name. In "the dot env file", "the" is refused as a
 * file name, and the later extension rule writes "the .env file".
 */
const STOPWORDS = new Set(
  'a an and are as at be but by create dot edit for from he i in is it its my of on open or our she that the their then this to was we with you your'.split(
    ' ',
  ),
)
/**
 * One such word on either side is enough to make "slash" a path sign; "cats slash dogs" has none
 * and stays.
 */
const PATH_WORD_RE =
  /^(?:src|lib|bin|usr|etc|var|tmp|opt|dist|build|docs|tests?|api|users|scripts|components|packages|origin|feature)$/i
/**
 * A command is not the left part of a path: "ls slash tmp" becomes "ls /tmp", not "ls/tmp".
 */
const COMMAND_RE = /^(?:cat|cd|cp|du|ls|mkdir|mv|rm)$/i
/** Tells "x arrow y" from "the right arrow key". */
const ARROW_RE =
  /(?<!\b(?:an|the|this|that|your|my|each|every|left|right|up|down) )(?<!\b(?:an?|the|this|that|your|my|each|every) \w+ )(?<=\S )arrow(?= \S)(?! (?:keys?|functions?)\b)/gi
/**
 * A replacement does not reread its own output. The first round turns "max underscore retry
 * underscore count" into "max_retry underscore count", the second finishes it. A flag gains one
 * word per round, so at most four.
 */
const REPEATS = 4

/** "Lowe's dot com" and "AT&T dot com" are addresses without the sign. "The early dot com boom" names none. */
const DOMAIN_RE = new RegExp(
  `\\b((?:[a-z\\d](?:[a-z\\d-]|['’&](?=[a-z]))*\\s+dot\\s+)+)(${TLD_ALT})\\b(?! (?:boom|bubble|bust|crash|craze|era)\\b)`,
  'gi',
)
const WRITTEN_DOMAIN_RE = new RegExp(`\\b[a-z\\d]+(?:['’&][a-z\\d]+)+\\.(?:${TLD_ALT})\\b`, 'gi')
const BROWSER = '(?:google |microsoft )?(?:chrome|safari|firefox|arc|brave|edge|opera)'
/** Matches the words in any letter case, inside an expression in which other letters keep theirs. */
const anyCase = (source: string) =>
  source.replace(/[a-z]/gi, (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`)
/**
 * Text given to `anyCase` must hold no escape made with a letter, such as \w, because that letter
 * would be turned into a class. Browser names are barred here so that "Open Safari" does not
 * become part of the site's name.
 */
const GO_TO = anyCase(
  `(?:open(?: up)?|visit|(?:pull|bring) up|(?:go|navigate|take me) to) (?:the )?(?!${BROWSER} )`,
)
const SITE_ENDING = anyCase(`(?: dot |\\.)(?:co(?: dot |\\.))?(?:${TLD_ALT})`)
/**
 * An ask to go to a site whose name has several words. "Open Gmail and Amazon dot com" names two things. Letter classes
 * stand in place of "(?i:)", which in a process with many expressions has missed "Go" and "Visit".
 */
const SITE_ASK_RE = new RegExp(
  `\\b(${GO_TO})([A-Z][\\w'’&-]*(?: (?:of |& )?(?!Dot )[A-Z][\\w'’&-]*)+)(${SITE_ENDING})\\b`,
  'g',
)
const FILE_NAME_RE = new RegExp(`(?<![\\w.-])([a-z\\d][\\w.-]*) dot (${EXT_ALT})\\b`, 'gi')
const EXTENSION_RE = new RegExp(`(?<!\\S)dot (${EXT_ALT})\\b`, 'gi')
/**
 * Tested after most rules have run, so a "--flag" or "=>" that they wrote counts as a sign of code
 * too.
 */
const CODE_RE = new RegExp(
  `\\.(?:${EXT_ALT})\\b|[a-z\\d]/[a-z\\d]|(?<!\\S)--[a-z]|\\w_\\w|=>|::|->|\\b(?:function|const|struct|pointer|lambda|regex|npm|git|cd|mkdir|sudo|npx|node|python|terminal|command|flag|import|export)\\b`,
  'i',
)

const NAME_SIGNS: Record<string, string> = { dot: '.', underscore: '_', dash: '-', hyphen: '-', plus: '+' }
const NAME_SIGN = Object.keys(NAME_SIGNS).join('|')
/**
 * After a plain "to" or "and", a name is joined to these hosts alone, as "Ben at" some other site
 * may be a place.
 */
const MAIL_HOST = '(?:gmail|googlemail|outlook|hotmail|yahoo|icloud|proton|protonmail|gmx|aol)\\.'
const NOT_A_NAME = String.raw`(?!(?:me|us|you|him|her|them|it|look|log|sign)\b)`
/** "Look at gmail.com" and "Ben works at example.com" name a site. */
const EMAIL_NAME = [
  `\\b[a-z\\d]+(?: (?:${NAME_SIGN}) [a-z\\d]+)+`,
  `(?<=\\b(?:address|e-?mail)(?: is| to|:)? )${NOT_A_NAME}[a-z\\d]+`,
  `(?<=\\b(?:to|and|cc|for|invite|add) )${NOT_A_NAME}[a-z\\d]+(?= at ${MAIL_HOST})`,
].join('|')
/**
 * The host is looked at but not consumed, and must already contain its written dot.
 */
const EMAIL_RE = new RegExp(`(${EMAIL_NAME}) at (?=[\\w-]+\\.[a-z])`, 'gi')
const NAME_SIGN_RE = new RegExp(` (${NAME_SIGN}) `, 'g')

const withoutSigns = (name: string) => name.replace(/['’&]/g, '')
const isStopword = (word: string) => STOPWORDS.has(word.toLowerCase())
const isIdentifierish = (word: string) => /^\w[\w./-]*$/.test(word) && !isStopword(word)
const isPathish = (word: string) => /\w[./_]\w/.test(word) || PATH_WORD_RE.test(word)

function repeated(text: string, rule: (text: string) => string): string {
  let result = text
  for (let round = 0; round < REPEATS; round++) result = rule(result)
  return result
}

/**
 * Leading stopwords stay outside the address: "the dot example dot com" gives the labels "the" and
 * "example", and becomes "the dot example.com". When all labels are stopwords, the text is
 * returned as spoken.
 */
function joinDomain(spoken: string, head: string, domain: string): string {
  const labels = withoutSigns(head)
    .split(/\s+dot\s+/i)
    .slice(0, -1)
  const first = labels.findIndex((label) => !isStopword(label))
  if (first < 0) return spoken
  return [...labels.slice(0, first), [...labels.slice(first), domain].join('.').toLowerCase()].join(' dot ')
}

/** "Go to Home Depot dot com" must not open depot.com. */
const joinSiteNames = (text: string): string =>
  text.replace(SITE_ASK_RE, (_, ask: string, name: string, ending: string) => {
    // A spaced "&" is read as "and", while one inside a word is dropped with the apostrophes.
    const label = withoutSigns(name.replaceAll(' & ', 'and')).replaceAll(' ', '')
    return ask + (label + ending.replace(/ dot /gi, '.')).toLowerCase()
  })

const joinEmails = (text: string): string =>
  text.replace(EMAIL_RE, (_, name: string) => {
    // Lower case comes first, because the signs are looked up by lower-case keys.
    const written = name.toLowerCase().replace(NAME_SIGN_RE, (_, sign) => NAME_SIGNS[sign]!)
    return `${written}@`
  })

/**
 * Builds the output word by word, so the left side may be a path joined a moment ago: "src slash
 * main slash app" becomes "src/main", then "src/main/app".
 */
function joinSlashes(text: string): string {
  const tokens = text.split(' ')
  const joined: string[] = []
  for (let at = 0; at < tokens.length; at++) {
    const [token = '', right = ''] = tokens.slice(at, at + 2)
    const left = joined.at(-1) ?? ''
    const rightCore = token.toLowerCase() === 'slash' ? (splitWord(right)?.core ?? '') : ''
    const leftCore = left.replace(/^\//, '')
    // Trailing punctuation, a stopword or a command on the left rules out joining; the right side
    // may then still start a path from the root.
    const leftFits =
      splitWord(leftCore)?.core === leftCore && isIdentifierish(leftCore) && !COMMAND_RE.test(leftCore)
    const isPath = isPathish(rightCore) || (leftFits && (left !== leftCore || isPathish(leftCore)))
    if (isIdentifierish(rightCore) && isPath) {
      // Uses `right` and not its core, so punctuation after the path survives.
      joined.push(`${leftFits ? joined.pop() : ''}/${right}`)
      at += 1
    } else joined.push(token)
  }
  return joined.join(' ')
}

const joinFileNames = (text: string) =>
  text.replace(FILE_NAME_RE, (spoken, name: string, extension: string) =>
    isStopword(name) ? spoken : `${name}.${extension.toLowerCase()}`,
  )

const extendFlags = (text: string) =>
  text.replace(/(--[a-z][\w-]*) dash ([a-z\d]+)\b/gi, (_, flag, word) => `${flag}-${word.toLowerCase()}`)

/**
 * Both sides must pass, so "the underscore key" is left alone.
 */
const joinUnderscores = (text: string) =>
  text.replace(/(?<![\w.])([a-z\d][\w.]*) underscore ([a-z\d][\w.]*)/gi, (spoken, left, right) =>
    isIdentifierish(left) && isIdentifierish(right) ? `${left}_${right}` : spoken,
  )

/** In this order: later rules read what earlier ones wrote. */
const RULES: ((text: string) => string)[] = [
  joinSiteNames,
  (text) => text.replace(DOMAIN_RE, joinDomain),
  (text) => text.replace(WRITTEN_DOMAIN_RE, (domain) => withoutSigns(domain).toLowerCase()),
  joinEmails,
  (text) => repeated(text, joinFileNames),
  (text) => text.replace(EXTENSION_RE, (_, extension) => `.${extension.toLowerCase()}`),
  (text) => text.replace(/\bdash dash ([a-z][\w-]*)/gi, (_, word) => `--${word.toLowerCase()}`),
  (text) => repeated(text, extendFlags),
  (text) => repeated(text, joinUnderscores),
  (text) => text.replace(/\bdunder ([a-z]\w*)/gi, (_, word) => `__${word.toLowerCase()}__`),
  joinSlashes,
  (text) => text.replace(/\bfat arrow\b/gi, '=>'),
  (text) => (CODE_RE.test(text) ? text.replace(ARROW_RE, '->') : text),
  (text) =>
    text.replace(/(?<![\w.-])([a-z\d][\w.-]*) colon (\d+)\b/gi, (spoken, token, digits) =>
      isStopword(token) ? spoken : `${token}:${digits}`,
    ),
  (text) => text.replace(/\blocalhost,? (\d{2,5})\b/gi, 'localhost:$1'),
]

/** Writes "dash dash", "dot", "slash" and the like as symbols where they are part of code or an address. */
export const convertSpokenSymbols = (text: string): string => RULES.reduce((sofar, rule) => rule(sofar), text)
