import { mapMatches, maskBesideLinks } from './links.ts'

// These patterns run on untrusted text of any length and must take linear time. Lookbehinds let a run of
// characters match only from its start, and nothing that can fail follows a nested repetition.

const PEM_BLOCK =
  /-----BEGIN [A-Z0-9 ]{0,40}PRIVATE KEY(?: BLOCK)?-----[\s\S]*?(?:-----END [A-Z0-9 ]{0,40}PRIVATE KEY(?: BLOCK)?-----|$)/g

export const JWT = /(?<![\w-])eyJ[\w-]{8,}(?:\.[\w-]{2,}){2,4}/g

const VENDOR_KEYS = [
  String.raw`sk-[\w-]{16,}`,
  String.raw`[rs]k_(?:live|test)_\w{6,}`,
  String.raw`(?:sk_|dapi|bkua_|shp(?:ca|pa)_)[\da-f]{32,}`,
  String.raw`whsec_\w{8,}`,
  String.raw`gh[opsru]_\w{10,}`,
  String.raw`github_pat_\w{10,}`,
  String.raw`gl(?:pat|dt|rt)-[\w-]{12,}`,
  String.raw`xox[abeoprs]-[\w-]{8,}`,
  String.raw`xapp-[\w-]{8,}`,
  'A(?:KIA|SIA)[A-Z0-9]{16}',
  'NRAK-[A-Z0-9]{27}',
  'AGE-SECRET-KEY-1[A-Z0-9]{50,}',
  'key-[a-z0-9]{32}',
  String.raw`pat-[a-z]{2}\d-[\da-f]{8}-[\da-f-]{27}`,
  String.raw`xkeysib-[\da-f]{64}-\w{16}`,
  String.raw`AIza[\w-]{30,}`,
  String.raw`GOCSPX-[\w-]{20,}`,
  String.raw`ya29\.[\w-]{16,}`,
  String.raw`1//0[\w-]{20,}`,
  String.raw`SG\.[\w-]{16,}\.[\w-]{16,}`,
  String.raw`sb_secret_\w{10,}`,
  String.raw`(?:sbp|npm|hf|r8|gsk|phx|figd|nvapi|shpat|shpss|dop_v1|lin_api|ntn|secret|xai|pplx|tvly|pypi)[_-][A-Za-z0-9]{20,}[\w-]*`,
]
export const VENDOR_KEY = new RegExp(`(?<![A-Za-z0-9])(?:${VENDOR_KEYS.join('|')})`, 'g')

const AUTH_SCHEME =
  /(?<![\w-])(?:(authorization\\*["']?[ \t]{0,3}[:=][ \t]{0,3}\\*["']?)(?:(bearer|basic|digest|dpop|negotiate|token|apikey|aws4-hmac-sha256)[ \t]+|(?=[\w+/]))|(bearer|basic|dpop)[ \t]+)([^\s"'\\,;<>]+)/gi

/** Distinguishes a credential from an ordinary word after "basic", "bearer" or "authorization:". */
const CREDENTIAL = /^(?=.{8})(?:.*[\d=]|.*[a-z][A-Z].*[a-z][A-Z])/

export const SECRET_NAME =
  'pass(?:word|wort|wd|phrase|code)|kennwort|mot de passe|contraseña|(?<=[_"\'])pass(?![a-z])|pwd|secret|token|credentials?|cookie|(?:api|access|private|secret|signing|encryption)[_ -]?key'

/** What may stand in a secret's place and only describes it. */
export const SECRET_STATE = String.raw`true|false|null|undefined|none|nil|set|unset|yes|no|missing|absent|empty|required|expired|invalid|wrong|forgotten|refused|rejected|unavailable|erforderlich|falsch|ungültig|incorrecta|obligatoria|incorrecte?|obligatoire|oublié|http|[45]\d\d(?! \d)`

const SECRET_VALUE = [
  // A quoted value reaches to its closing quote, or to the end of a line that lacks one.
  String.raw`(")(?:[^"\\\n]+|\\.)*`,
  String.raw`(')(?:[^'\\\n]+|\\.)*`,
  String.raw`(\\+")(?:[^"\\\n]+|\\{2,}"?|\\(?!"))*`,
  // A cookie's value continues past semicolons.
  String.raw`(?<=cookie: ?)(?:[^\s"',;:&<>=]+:){0,3}[^\s"',;:&<>=]+=[^"'\n]+`,
  // Words and status codes that only describe a secret's state are not masked, nor are a count of tests that "pass" and
  // the "token" step's time in a connect's log line.
  String.raw`(?!\d{1,6} ready=\d|(?:${SECRET_STATE}|(?<=["']pass["']: ?)\d{1,3}|[{[])(?![^\s,;)\]}"']))[^\s"',;&<>]+`,
]
/** On a command line, a blank may separate an option from its value. In a sentence, the next word follows it. */
const OPTION_GAP = String.raw`(?<=(?<![\w-])--[\w-]{1,40})[ \t]{1,3}(?!-|(?:option|flag|to|is|was|and|or|for|in|with)\b)`
const SECRET_FIELD = new RegExp(
  String.raw`((?:${SECRET_NAME})(?:(?:\\*["'])?[ \t]{0,3}(?:=>|[:=])[ \t]{0,3}|${OPTION_GAP}))(?:${SECRET_VALUE.join('|')})`,
  'gi',
)

const SECRET_KEY = new RegExp(`(?:^pass|${SECRET_NAME}|authorization)$`, 'i')

const LINK_PASSWORD = /(:\/\/[^\s:/@"'<>]*:)[^\s/"'<>]+(?=@)/g
/** Grants access to whoever has the address. */
const LINK_SIGNATURE = /([?&](?:sig|signature|x-amz-signature|x-goog-signature)=)[^\s"'&<>#]+/gi
/** As in "curl -u ada:password". Two numbers are a user's and a group's id, and "//" continues an address. */
const LOGIN_OPTION =
  /((?<![\w-])(?:-[uU]|--(?:proxy-)?user)[ \t=](?:["']|(?!\d+:\d+(?!\S)))[^\s:"']{1,64}:)(?!\/\/)(?:(?<="[^\s:"']{1,64}:)[^"\n]+|(?<='[^\s:"']{1,64}:)[^'\n]+|[^\s"']+)/g

/** In the link of an invitation to a video call: "/j/8123456789?pwd=…". */
export const LINK_PASSCODE = String.raw`(?<=\/j\/\d{9,12}\?)pwd=[\w.-]+`
const MEETING_NUMBER = String.raw`\b(?:(?:meeting|besprechungs)[ -]?(?:id|number|no\.?)|id\.? (?:[a-z]{2,5} ){0,2}(?:réunion|riunione|reunión|reunião))`
/**
 * The passcode in an invitation, which is there to be passed on: in its link, or right after the meeting's number. After
 * another number, such as a customer's, it is the password of an account.
 */
export const MEETING_PASSCODE = new RegExp(
  [
    LINK_PASSCODE,
    String.raw`${MEETING_NUMBER}(?: \([^()\n]{1,20}\))?[:#\s]{1,4}\d(?:[ -]?\d){8,14}[\s,;|/(–-]{1,4}(?:meeting )?(?:pass(?:code|wor[dt])|code secret|mot de passe|contraseña)[:\s]{1,4}\S{4,16}(?!\S)`,
  ].join('|'),
  'gi',
)

const CODE_NAME = String.raw`(?:(?:verification|security|confirmation|authentication|log-?in|sign-?in|one-time|2fa|recovery|backup)[ -](?:pass)?code|(?:bestätigungs|sicherheits|verifizierungs)code|your code|\botp)`
const CODE_DIGITS = String.raw`(?<!\d)\d(?:[ -]?\d){3,7}(?![\w-]|[.,]\d)`
/**
 * A PIN, or the code that a message brings: "Your sign-in code is 123456", "123456 is your sign-in code". The planner
 * still reads it on the screen, because users ask for it.
 */
export const ACCESS_CODE = new RegExp(
  [
    String.raw`(?<=(?<![a-z])pin(?:[ -]?code| number)?(?:[ \t]{0,3}[:=]| is)[ \t]{0,3})${CODE_DIGITS}`,
    String.raw`(?<=${CODE_NAME}(?: is| ist| lautet)?:?\s{1,3}(?:[a-z]-)?)${CODE_DIGITS}`,
    String.raw`${CODE_DIGITS}(?= (?:is|as) your (?:[\w-]{1,20} ){0,3}code\b)`,
  ].join('|'),
  'gi',
)

/** Precedes a pattern for numbers. A UUID's digits can look like the number of a payment card. */
export const NOT_IN_UUID = String.raw`(?<!(?=[\da-fA-F]{8}(?:-[\da-fA-F]{4}){3}-[\da-fA-F]{12}(?!\w))[\da-fA-F-]{0,35})`

export const LONG_HEX = /(?:(?<!\w)|(?<=\b0x))(?=\d*[a-f])(?=[a-f]*\d)[\da-f]{32,}(?!\w)/gi

const BASE64_KEY = /(?<![\w+/-])(?:[A-Za-z0-9+/]{22,}={1,2}|[A-Za-z0-9+/]{40})(?![\w+/=-])/g

const ENTROPIC_TOKEN = /(?<![\w-])[\w-]{24,}/g

const kindOf = (code: number) =>
  code >= 48 && code <= 57 ? 1 : code >= 65 && code <= 90 ? 2 : code >= 97 && code <= 122 ? 3 : 0

/** Whether a run alternates between cases and digits as often as a random key does. */
export function entropicKey(run: string): boolean {
  const seen = [false, false, false, false]
  let length = 0
  let changes = 0
  let last = 0
  for (let i = 0; i < run.length; i++) {
    const kind = kindOf(run.charCodeAt(i))
    if (kind === 0) continue
    if (last !== 0 && kind !== last) changes++
    seen[kind] = true
    last = kind
    length++
  }
  return Boolean(seen[1] && seen[2] && seen[3]) && changes >= 0.35 * length
}

/** Whether a text or a number in a field of this name is a secret. */
export function isSecretName(name: string): boolean {
  return SECRET_KEY.test(name)
}

function maskAuthorization(text: string, mark: string): string {
  return text.replace(AUTH_SCHEME, (all, header, named, scheme, credential) => {
    if (named) return `${header}${named} ${mark}`
    return CREDENTIAL.test(credential) ? `${header ?? `${scheme} `}${mark}` : all
  })
}

function maskSecretFields(text: string, mark: string): string {
  return text
    .replace(SECRET_FIELD, (_, label, double = '', single = '', escaped = '') =>
      [label, double, single, escaped, mark].join(''),
    )
    .replace(LINK_PASSWORD, `$1${mark}`)
    .replace(LINK_SIGNATURE, `$1${mark}`)
    .replace(LOGIN_OPTION, `$1${mark}`)
}

function maskRandomKeys(text: string, mark: string): string {
  const mask = (run: string) => (entropicKey(run) ? mark : run)
  return text.replace(BASE64_KEY, mask).replace(ENTROPIC_TOKEN, mask)
}

function maskAll(text: string, mark: string, maskKeys: (text: string, mark: string) => string): string {
  let masked = text.replace(PEM_BLOCK, mark).replace(JWT, mark)
  masked = maskAuthorization(masked, mark).replace(VENDOR_KEY, mark)
  return maskSecretFields(maskKeys(masked, mark), mark)
}

/** Replaces every private key, token, key and secret field value with `mark`. */
export const maskSecrets = (text: string, mark: string): string => maskAll(text, mark, maskRandomKeys)

/** The same for a text that the user gets back: its links still work, and so do its invitations. */
export const maskSecretsForUser = (text: string, mark: string): string =>
  mapMatches(
    text,
    MEETING_PASSCODE,
    (invitation) => invitation,
    (part) => maskAll(part, mark, (keys) => maskBesideLinks(keys, (each) => maskRandomKeys(each, mark))),
  )

/** The text without private keys, tokens, keys and the values of secret fields. */
export function redactSecretShapes(text: string): string {
  if (!text) return text
  let clean = text.replace(PEM_BLOCK, '[private-key-redacted]').replace(JWT, '[token-redacted]')
  clean = maskAuthorization(clean, '[token-redacted]').replace(VENDOR_KEY, '[key-redacted]')
  clean = maskSecretFields(clean, '[redacted]')
    .replace(ACCESS_CODE, '[redacted]')
    .replace(LONG_HEX, '[hex-redacted]')
  return maskRandomKeys(clean, '[key-redacted]')
}
