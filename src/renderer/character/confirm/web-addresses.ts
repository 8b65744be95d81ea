/*
 * Shortens web addresses inside text, to host and path for speech and to the bare host for choice
 * labels, both by way of the same pattern and parser.
 */
import { shortChoiceLabel } from '../../../shared/replies/choices.ts'

const RAW_CHOICE_URL_RE = /(?:https?:\/\/|www\.)[^\s<>"')\]]+/gi
const TRAILING_PUNCTUATION_RE = /[.,!?;:]+$/

const parseAddress = (address: string) => URL.parse(/^www\./i.test(address) ? `https://${address}` : address)
const hostOf = (url: URL) => url.hostname.replace(/^www\./, '')

export const withoutAddresses = (text: string) => text.replace(RAW_CHOICE_URL_RE, '').trim()

/** Reduces each web address to its host and path. */
export function speakableUrls(line: string): string {
  return line.replace(RAW_CHOICE_URL_RE, (match) => {
    // The pattern also takes punctuation that directly follows an address, so it is cut off before
    // parsing and put back after the shortened form.
    const punctuation = TRAILING_PUNCTUATION_RE.exec(match)?.[0] ?? ''
    const url = parseAddress(match.slice(0, match.length - punctuation.length))
    return url ? hostOf(url) + url.pathname.replace(/\/+$/, '') + punctuation : match
  })
}

/** Turns the planner's options into distinct short labels without raw addresses. */
export function sanitizeChoiceOptions(options: unknown, most = 4): string[] {
  if (!Array.isArray(options)) return []
  const labels = new Map<string, string>()
  for (const option of options) {
    if (labels.size >= most) break
    if (typeof option !== 'string') continue
    const label = shortChoiceLabel(
      option.replace(RAW_CHOICE_URL_RE, (address) => {
        const url = parseAddress(address)
        // An address that cannot be parsed vanishes from a label, whereas speakableUrls leaves it
        // as it stands.
        return url ? hostOf(url) : ''
      }),
    )
    const key = label.toLowerCase()
    // `search` ignores the `lastIndex` of the global pattern, which `test` would carry from one
    // label to the next. Of labels that differ only in case, the first is kept.
    if (label && label.search(RAW_CHOICE_URL_RE) < 0 && !labels.has(key)) labels.set(key, label)
  }
  return [...labels.values()]
}
