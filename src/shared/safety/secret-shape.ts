import { JWT, LINK_PASSCODE, SECRET_NAME, SECRET_STATE, VENDOR_KEY } from '../redaction/scrub/shapes.ts'
import { trimChars } from '../util/trim-chars.ts'

const SECRET_PREFIX_RE = new RegExp(VENDOR_KEY.source)
const JWT_RE = new RegExp(JWT.source)
const PEM_RE = /-----BEGIN [A-Z0-9 ]{1,40}-----/
/** Shorter values are mostly words of a sentence, as in "the secret: salt". */
const SECRET_ASSIGN_RE = new RegExp(
  String.raw`([_"'-]?(?:${SECRET_NAME})["']?)[ \t]{0,3}([:=])[ \t]{0,3}["']?([^\s"',;]{6,})`,
  'gi',
)
const PLACEHOLDER_RE = new RegExp(
  String.raw`^(?:[<[{$%]|(?:your|my|insert|enter|replace)[_-]|process\.env\b|os\.environ\b|(?:[x*•.…_-]+|changeme|example|placeholder|redacted|optional|string|${SECRET_STATE})[.!?)]*$)`,
  'i',
)
/**
 * A password may be a word, and so may the value of a setting such as client_secret or "token". After the other names and
 * a colon, a plain word belongs to a sentence: "The Secret: Origins".
 */
const isWording = (name: string, sign: string, value: string) =>
  sign === ':' && !/^[_"'-]?p|_|^["'].*["']$/i.test(name) && /^[\p{Lu}\p{P}]?[\p{Ll}\p{P}]+$/u.test(value)

const RANDOM_TOKEN_MIN = 36
/** An address or the name of a file may be as long and as mixed as a key. */
const ADDRESS_OR_FILE_RE = /^https?:|\.[a-z][a-z\d]{1,4}$/i
/** A path that contains a blank comes in parts, so its drive may be missing. */
const WINDOWS_PATH_RE = /^["'([]*(?:[a-z]:\\|(?:[\p{L}\d_.%~-]*\\){2})/iu
/** A word, or a number with or without a word: "GmbH", "4711", "v2", "FY2026", "60fps", "12Jan2026". */
const NAME_PART_RE = /^(?:\p{L}+|\d*(?:(?:\p{Lu}+|\p{Lu}?\p{Ll}+)\d*)?)$/u
const isName = (token: string) =>
  trimChars(token, `"'()[].,:;!?`)
    .split(/[-_.]+/)
    .every((part) => NAME_PART_RE.test(part))
const CHARACTER_CLASSES = [/[a-z]/, /[A-Z]/, /\d/, /[+_=]/]

/** A formula, a call or JSON may be as long and as mixed as a key, so its names and texts are judged one by one. */
const CODE_RE = /[a-z]{2}(?:\(|":)/i
const partsOf = (word: string) =>
  CODE_RE.test(word) && !ADDRESS_OR_FILE_RE.test(word) ? word.split(/["'(){},;]+/) : [word]

function isRandomToken(token: string): boolean {
  if (token.length < RANDOM_TOKEN_MIN || token.includes('/') || ADDRESS_OR_FILE_RE.test(token)) return false
  if (WINDOWS_PATH_RE.test(token) || isName(token)) return false
  return CHARACTER_CLASSES.filter((characters) => characters.test(token)).length >= 3
}

const LINK_PASSCODE_RE = new RegExp(LINK_PASSCODE, 'g')

/** Whether the text holds a credential. Unlike `looksSecret`, it ignores personal data such as addresses. */
export function looksLikeSecret(value: unknown): boolean {
  const text = String(value ?? '')
    .trim()
    .replace(LINK_PASSCODE_RE, '')
  return (
    [SECRET_PREFIX_RE, JWT_RE, PEM_RE].some((shape) => shape.test(text)) ||
    [...text.matchAll(SECRET_ASSIGN_RE)].some(
      ([, name = '', sign = '', value = '']) => !PLACEHOLDER_RE.test(value) && !isWording(name, sign, value),
    ) ||
    text.split(/\s+/).flatMap(partsOf).some(isRandomToken)
  )
}
