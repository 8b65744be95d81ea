/*
 * Reads the links of a Markdown index, each with its title, note and section, and scores a link
 * for a kind of documentation. `parseLlmsTxt` goes line by line and carries the latest section
 * heading along to the links below it. `scoreLink` works on one such link at a time and keeps no
 * state.
 */
import { cutCharsSafe } from '../util/cut-text.ts'
import { cleanInline } from './markup.ts'

interface LlmsLink {
  title: string
  url: string
  note: string
  /** The nearest heading above the link, below the title. */
  section: string
}

export interface LlmsIndex {
  title: string
  links: LlmsLink[]
}

export const KIND_KEYWORDS: Readonly<Record<string, RegExp | undefined>> = {
  shortcuts: /shortcut|hot ?key|key[ -]?(?:binding|map|reference)|keyboard/i,
  urlScheme: /ur[li][ _-]?scheme|deep[ _-]?link|x-callback|protocol handler/i,
  cli: /\bcli\b|command[ _-]line|terminal/i,
  scripting: /scripting|applescript|automation|\bjxa\b|\bmacros?\b/i,
}

const MARKDOWN_ITEM = /^[-*] ?\[([^\]]*)\]\(([^\s)]+)\) ?(?:: ?(.*))?$/
const BARE_ITEM = /^[-*] ?(https?:\/\/\S+?)(?:(?: :|:(?= |$)) ?(.*))?$/

function linkItem(line: string): { title: string; target: string; note: string } | undefined {
  const [, label, target, note = ''] = MARKDOWN_ITEM.exec(line) ?? []
  if (target)
    return /^https?:/.test(label!)
      ? { title: label!, target: label!, note: target }
      : { title: label!, target, note }
  const [, address, bareNote = ''] = BARE_ITEM.exec(line) ?? []
  return address ? { title: address, target: address, note: bareNote } : undefined
}

/** Reads an llms.txt index. Relative targets are resolved against `baseUrl`. */
export function parseLlmsTxt(text: string, baseUrl: string): LlmsIndex {
  const links: LlmsLink[] = []
  let section = ''
  for (const line of text.split('\n').map(cleanInline)) {
    // A heading of level one does not match and leaves the section as it was. Links above the
    // first lower heading have an empty section.
    section = /^#{2,6} (.*)/.exec(line)?.[1] ?? section
    const item = linkItem(line)
    const url = item && URL.parse(item.target, baseUrl)
    if (!item || !url || !/^https?:$/.test(url.protocol)) continue
    links.push({
      title: cutCharsSafe(item.title.trim(), 160),
      url: url.href,
      note: cutCharsSafe(item.note, 240),
      section,
    })
  }
  return { title: cleanInline(/^#[ \t](.*)/m.exec(text)?.[1] ?? ''), links }
}

/** How likely a link leads to documentation of a kind. */
export function scoreLink(
  { title, note, url }: LlmsLink,
  kind: string,
  keywords: readonly string[] = [],
): number {
  const haystack = `${title} ${note} ${url}`.toLowerCase()
  const found = keywords.filter((keyword) => haystack.includes(keyword.toLowerCase()))
  // With the kind "cli" and the keyword "flags", a link titled "CLI" with the note "flags" and an
  // address ending in ".md" scores 10 + 3 + 1 = 14. An unknown kind adds nothing.
  return (KIND_KEYWORDS[kind]?.test(haystack) ? 10 : 0) + 3 * found.length + Number(/\.md(?:\?|$)/.test(url))
}
