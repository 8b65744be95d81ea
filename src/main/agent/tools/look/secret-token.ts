import { looksLikeSecret } from '../../../../shared/safety/secret-shape.ts'

const BRACKET_GROUP = /\([^()]*\)|\[[^[\]]*\]|\{[^{}]*\}/g
/** A folder's window has a line for each file, such as "Invoice-2026.pdf". */
const FILE_NAME =
  /\.(?:csv|dmg|docx?|eml|gif|heic|html?|ics|jpe?g|json|key|log|m4a|md|mov|mp[34]|numbers|pages|pdf|png|pptx?|svg|tiff?|txt|wav|webp|xlsx?|ya?ml|zip)$/i
const MAIL_ADDRESS = /^[\w.+-]+@[a-z\d-]+(?:\.[a-z\d-]+)*\.[a-z]{2,}$/i
const CHARACTER_KINDS = [/[a-z]/, /[A-Z]/, /\d/, /[^\p{L}\d]/u]

function looksLikeCode(text: string): boolean {
  const count = (bracket: string) => text.split(bracket).length
  if (!['()', '[]', '{}'].every(([open, close]) => count(open!) === count(close!))) return false
  const groups = text.match(BRACKET_GROUP)?.length ?? 0
  return groups >= 2 || (groups === 1 && text.startsWith('^') && text.endsWith('$'))
}

/** "Your password:", but not "Key features". */
const SECRET_LABEL =
  /^\W*(?:[\w-]+ ){0,3}(?:pass(?:word|code|phrase|wort)|kennwort|secret|token|key|credential|code)s?\W*$/i

/**
 * Whether a line is a key or a generated password. An order's or a product's number can have all kinds of characters too,
 * so a mixture counts only beside a label that says what it is.
 */
export function looksSecret(line: string, beside: readonly (string | undefined)[] = []): boolean {
  const text = line.trim()
  if (!/^\S{12,128}$/.test(text) || /^https?:\/\//i.test(text)) return false
  if (FILE_NAME.test(text) || MAIL_ADDRESS.test(text)) return false
  if (looksLikeSecret(text)) return true
  // "39,99€/Monat" and a line of Japanese have characters that no password has.
  if (!/^[!-~\p{Script=Latin}]+$/u.test(text)) return false
  if (!beside.some((label = '') => SECRET_LABEL.test(label))) return false
  return !looksLikeCode(text) && CHARACTER_KINDS.every((kind) => kind.test(text))
}
