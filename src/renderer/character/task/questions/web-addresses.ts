/*
 * Rewrites web addresses so that a line can be spoken and a choice can be shown briefly. Speech
 * keeps the host and path, while a choice keeps only the host. The choices come back as a map from
 * the label to the option as it was written, so a picked label leads back to the full text.
 */
import { choiceLabelOf, choiceLabels } from '../../../../shared/replies/choices.ts'

const RAW_CHOICE_URL_RE = /(?:https?:\/\/|www\.)[^\s<>"')\]]+/gi
const TRAILING_PUNCTUATION_RE = /[.,!?;:]+$/

const parseAddress = (address: string) => URL.parse(/^www\./i.test(address) ? `https://${address}` : address)
const hostOf = (url: URL) => url.hostname.replace(/^www\./, '')

export const withoutAddresses = (text: string) => text.replace(RAW_CHOICE_URL_RE, '').trim()

/** Reduces each web address to its host and path. */
export function speakableUrls(line: string): string {
  return line.replace(RAW_CHOICE_URL_RE, (match) => {
    // The address pattern also takes in the full stop that ends a sentence, so it is set aside and
    // put back after the path.
    const punctuation = TRAILING_PUNCTUATION_RE.exec(match)?.[0] ?? ''
    const url = parseAddress(match.slice(0, match.length - punctuation.length))
    return url ? hostOf(url) + url.pathname.replace(/\/+$/, '') + punctuation : match
  })
}

/** Returns the planner's options by distinct short labels without raw addresses. */
export function choiceOptions(options: unknown, most = 4): Map<string, string> {
  if (!Array.isArray(options)) return new Map()
  const written = new Map<string, [text: string, option: string]>()
  for (const option of options) {
    if (typeof option !== 'string') continue
    const text = option.replace(RAW_CHOICE_URL_RE, (address) => {
      const url = parseAddress(address)
      return url ? hostOf(url) : ''
    })
    const key = choiceLabelOf(text).toLowerCase()
    // Skips an option that is empty without its address, still holds an address, or repeats an
    // earlier label in other case.
    if (key && text.search(RAW_CHOICE_URL_RE) < 0 && !written.has(key)) written.set(key, [text, option])
  }
  const kept = [...written.values()].slice(0, most)
  const labels = choiceLabels(kept.map(([text]) => text))
  return new Map(kept.map(([, option], index) => [labels[index]!, option]))
}
