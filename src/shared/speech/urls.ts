/*
 * Collects the web links of a text as labelled addresses, and separately strips addresses and
 * source marks from a text. Both functions handle markdown links before bare addresses, since a
 * bare pattern would otherwise match inside a written link. They share only constant patterns and
 * return new values.
 */
import { ADDRESS_REST } from '../util/address-pattern.ts'
import { trimEndChars } from '../util/trim-chars.ts'
import { MARKDOWN_LINK_RE } from './markdown.ts'

export interface TextLink {
  label: string
  url: string
}

const MAX_LABEL_CHARS = 60
/**
 * Without the g flag on purpose: test() on a global pattern would remember its position between
 * calls and skip matches.
 */
const HTTP_RE = /^https?:\/\//i
const BARE_HTTP_RE = new RegExp(`https?://${ADDRESS_REST}`, 'gi')

/** Returns the web links of a text: the markdown links first, then the bare addresses. */
export function extractUrlsFromText(text: string, limit = 3): TextLink[] {
  const written = [...text.matchAll(MARKDOWN_LINK_RE)]
    .filter(([, image, , target]) => !image && HTTP_RE.test(target!))
    .map(([, , label, target]) => ({ label: label!.trim(), address: target!.split(/\s/, 1)[0]! }))
  // Without the written links: a target with parentheses would be found again, cut short.
  const rest = text.replace(MARKDOWN_LINK_RE, (link, image, _, target) =>
    !image && HTTP_RE.test(target) ? ' ' : link,
  )
  const bare = (rest.match(BARE_HTTP_RE) ?? []).map((address) => ({ label: '', address }))

  const links: TextLink[] = []
  for (const { label, address } of [...written, ...bare]) {
    // The negated comparison also stops on NaN. A limit of 2.9 counts as 2.
    if (!(links.length < Math.trunc(limit))) break
    // A closing parenthesis is not trimmed, as it may belong to the address, as in "p_(q)".
    const url = URL.parse(trimEndChars(address, `.,;:'"!?]>`))
    if (!url || links.some((link) => link.url === url.href)) continue
    const shown = label && !HTTP_RE.test(label) ? label : url.hostname.replace(/^www\./, '')
    links.push({ label: shown.slice(0, MAX_LABEL_CHARS), url: url.href })
  }
  return links
}

const CITATION_RES = [
  /\uE200[^\uE200\uE201\n]{0,200}\uE201|\b(?:file)?cite(?:turn\d+[a-z]+\d+)+|\[\^\d{1,3}\]/gi,
  /(?<![a-z])turn\d+(?:search|news|view|fetch|file|image|product|academia|forecast|finance|sports|time)\d+(?![a-z\d])/gi,
  /【[^】\n]{0,120}】|[\uE200-\uE2FF]/g,
]
const ADDRESS_START = String.raw`(?:https?:\/\/|www\.)`
const WEB_TARGET_RE = new RegExp(`^${ADDRESS_START}`, 'i')
const ADDRESS_RE = new RegExp(
  String.raw`<${ADDRESS_START}[^\s<>]*>|\b${ADDRESS_START}(?:\([^\s<>()]*\)|[^\s<>)\]])+`,
  'gi',
)
const EMPTY_BRACKETS_RE = /[([](?: *source:?)?[,; ]*[)\]]/gi
/** The last label is letters, so that "(4.5)" is not taken for a domain. */
const DOMAIN = String.raw`(?:[\w-]+\.)+[a-z]{2,}`
const DOMAIN_LIST_RE = new RegExp(String.raw` ?\( ?${DOMAIN}(?:[,; ]+${DOMAIN})*[,;]? ?\)`, 'gi')

/** Removes addresses, citation tokens and lists of sources. */
export function stripUrls(text: string): string {
  return CITATION_RES.reduce((rest, citation) => rest.replace(citation, ''), text)
    .replace(MARKDOWN_LINK_RE, (link, image, label, target) =>
      image || WEB_TARGET_RE.test(target) ? label : link,
    )
    .replace(ADDRESS_RE, '')
    .replace(EMPTY_BRACKETS_RE, '')
    .replace(/[ \t]+/g, ' ')
    .replace(DOMAIN_LIST_RE, '')
    .replace(/^ ?(?:sources?|via):? ?$/gim, '')
    .replace(/ (?=[,;:!?]|\.(?!\w))/g, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}
