import { grantsAccess, LINK, mapMatches } from '../redaction/scrub/links.ts'
import { MEETING_PASSCODE, SECRET_NAME } from '../redaction/scrub/shapes.ts'
import { looksLikeSecret } from './secret-shape.ts'

const NAME = String.raw`[a-z_$][\w$]*`
/** A text that names a setting or asks for a value. Any other may be the secret itself. */
const NAMING_TEXT = String.raw`["'\x60](?:[\w.:]{0,40}[._:])?(?:${SECRET_NAME})[:? ]{0,3}["'\x60]`
const ARGUMENTS = String.raw`(?:[^()"'\x60\n]|\([^()"'\x60\n]{0,80}\)|${NAMING_TEXT}){0,200}\)`
/** Code that gets a secret from a call, or from another object's field of the same name: "token = session.token". */
const CODE_ASSIGNMENT_RE = new RegExp(
  String.raw`(${SECRET_NAME})["']?[ \t]{0,3}[:=][ \t]{0,3}(?:(?:${NAME}[!?]?\.){1,8}(?:[\w$]*\1(?![\w$(])|${NAME}\(${ARGUMENTS})|${NAME}\((?=\)|[^()\n]{0,80}(?:${SECRET_NAME}))${ARGUMENTS})`,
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
