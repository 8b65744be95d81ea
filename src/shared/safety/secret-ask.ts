import { grantsAccess, LINK, mapMatches } from '../redaction/scrub/links.ts'
import { MEETING_PASSCODE, SECRET_NAME } from '../redaction/scrub/shapes.ts'
import { looksLikeSecret } from './secret-shape.ts'

const NAME = String.raw`[a-z_$][\w$]*`
/** A text that names a setting or a header, asks for a value or has no letters. Any other may be the secret itself. */
const NAMING_TEXT = String.raw`["'\x60](?:(?:[\w.:-]{0,40}[._:-])?(?:${SECRET_NAME}|authorization)[:? ]{0,3}|[^\w"'\x60\n]{0,3})["'\x60]`
const ARGUMENTS = String.raw`(?:[^()"'\x60\n]|\([^()"'\x60\n]{0,80}\)|${NAMING_TEXT}){0,200}\)`
const OBJECT = String.raw`(?:${NAME}[!?]?\.)`
/** What code has in a secret's place. "\1" is the name of the secret, which must be the first group. */
const EXPRESSIONS = [
  // "token = session.token"
  String.raw`${OBJECT}{1,8}[\w$]*\1(?![\w$(])`,
  // "login(password=password)" and "{ password: password }". A sentence may tell the password "password".
  String.raw`(?:(?<==[ \t]{0,3})\1(?=[\s,]|$)|\1(?=[ \t]{0,3}[;)}]))`,
  // "apiKey: import.meta.env.VITE_API_KEY"
  String.raw`${OBJECT}{0,8}env\.${NAME}`,
  // 'password = request.form["password"]'
  String.raw`${OBJECT}{0,8}${NAME}\[${NAMING_TEXT}\]`,
  String.raw`${OBJECT}{1,8}${NAME}\(${ARGUMENTS}`,
  // "token = createToken(user)". A password may look like a call that names no secret, or like "MyPassword(1)".
  String.raw`(?=${NAME}\(\)|\w[^)\n]{0,120}(?:${SECRET_NAME}))${NAME}\((?!\d)${ARGUMENTS}`,
]
const CODE_ASSIGNMENT_RE = new RegExp(
  String.raw`(${SECRET_NAME})["']?[ \t]{0,3}[:=][ \t]{0,3}(?:${EXPRESSIONS.join('|')})`,
  'gi',
)

/**
 * Whether an ask holds a credential that Jarn must not take. Meetings, shared links and code that names no secret are
 * there to be worked with.
 */
export function isSecretAsk(ask: string): boolean {
  const named = (link: string) => {
    const [address = ''] = link.split('#', 1)
    return address.replace(/([?&])token=/gi, '$1') + link.slice(address.length)
  }
  const rest = mapMatches(
    ask.replace(MEETING_PASSCODE, ''),
    LINK,
    (link) => (grantsAccess(link) ? link : named(link)),
    (words) => words.replace(CODE_ASSIGNMENT_RE, ''),
  )
  return looksLikeSecret(rest)
}
