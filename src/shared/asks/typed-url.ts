import { phrase } from '../util/phrase-pattern.ts'
import { trimEndChars } from '../util/trim-chars.ts'

export interface TypedUrl {
  url: string
  /** The ask with a bare address replaced by `url`. */
  groundedAsk: string
}

/** Groups: the scheme, or else the last label of a bare host and what follows the host. */
const ADDRESS_RE =
  /(?<![\w@./+-])(?:([a-z][a-z\d+]*:\/\/)[^\s<>"]+|(?:[a-z\d-]+\.)+([a-z]{2,})(?![\w@-])((?::\d+)?[/?#][^\s<>"]*|:\d+)?)/i
/** The address is only something to pass on, not a place to go. */
const URL_IS_CARGO = phrase`\b(?:paste|type|copy|send|share|text|email|write|insert|add|save|post)(?: (?:me|him|her|them|the|this|link|url|address)){0,3}:? ["“]?$`
const FILE_LIKE_TLD = phrase`^(?:txt|md|pdf|docx?|xlsx?|pptx?|csv|json|ya?ml|toml|html?|css|[jt]sx?|py|rb|rs|go|sh|java|swift|png|jpe?g|gif|svg|mp[34]|mov|zip|dmg|exe|log|lock|env)$`
/** A subdomain that speech set apart from its host, as in "docs dot example.com". */
const SPLIT_DOMAIN_LEAD = /\b([a-z][a-z\d-]{0,30}) (?:dot|\.) $/i
const CONTEXT_CHARS = 60

/** Returns the web address that the user typed in an ask. */
export function userTypedUrl(ask: string): TypedUrl | null {
  const match = ADDRESS_RE.exec(ask)
  if (!match) return null
  const [written, scheme, lastLabel = '', path] = match
  const before = ask.slice(Math.max(0, match.index - CONTEXT_CHARS), match.index)
  if (URL_IS_CARGO.test(before) || (!path && FILE_LIKE_TLD.test(lastLabel))) return null

  const address = trimEndChars(written, '),.;!?')
  const split = !scheme && /^[^.]+\.[^./]+(?:\/|$)/.test(address) ? SPLIT_DOMAIN_LEAD.exec(before) : null
  const url = URL.parse(scheme ? address : `https://${split ? `${split[1]}.` : ''}${address}`)
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password) return null
  if (!/^[a-z\d-]+(?:\.[a-z\d-]+)+$/.test(url.hostname)) return null
  const start = match.index - (split?.[0].length ?? 0)
  const groundedAsk = scheme ? ask : ask.slice(0, start) + url.href + ask.slice(match.index + address.length)
  return { url: url.href, groundedAsk }
}
