import { EMAIL } from '../../../shared/redaction/scrub/scrub.ts'
import { looksLikeSecret } from '../../../shared/safety/secret-shape.ts'

/** Names a user, unlike the "~/Library" of documentation. */
const USER_FOLDER = /(?:\/(?:Users|home)\/|\b[a-z]:[\\/]{1,2}Users[\\/]{1,2})[^\s\\/"'<>|]/i

const isPersonal = (text: string) =>
  text.search(EMAIL) >= 0 || USER_FOLDER.test(text) || looksLikeSecret(text)

/** Returns the path of the first text that may be personal, or "". Addresses of sources are not searched. */
export function personalContentAt(value: unknown, path = ''): string {
  if (typeof value === 'string') return isPersonal(value) ? path || 'value' : ''
  if (typeof value !== 'object' || value === null) return ''
  for (const [key, item] of Object.entries(value)) {
    if (key === 'sourceUrl' || (key === 'url' && path.endsWith('source'))) continue
    const place = Array.isArray(value) ? `${path}[${key}]` : [path, key].filter(Boolean).join('.')
    const found = personalContentAt(item, place)
    if (found) return found
  }
  return ''
}
