/*
 * Collects menu paths from two places: running text, where a verb or similar word leads into the
 * path, and headings that are themselves a path. Both kinds are merged into one list without
 * repeats, each with its section and some context.
 */
import type { DocSection } from '../../../../shared/page-text/sections.ts'
import { stripMd } from '../../../../shared/page-text/strip-markdown.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { CAPS } from './caps.ts'
import { firstParagraph, sentenceAround } from './prose.ts'

export interface MenuPathMention {
  path: string[]
  section: string
  context: string
}

const ITEM_MAX = 40
const ITEM_WORDS_MAX = 6
const HEADING_ITEMS_MAX = 5

/** "or" leads to the menu of the other system, as in "Edit > Preferences (Windows) or App > Settings (macOS)". */
const IN_PROSE =
  /(?:\b(?:[Cc]hoose|[Ss]elect|[Cc]lick|[Gg]o to|[Oo]pen|[Nn]avigate to|[Tt]ap|through|under|via|or)\s|^- Menu[ :]{1,4})([A-Z][\w&'’ -]{0,30}?(?: > [A-Za-z\d][\w&'’.… -]{0,40}?){1,5})(?=\s?(?:[.,;:)\n]|$)|\s(?:\(|(?:to|and)\b(?! [A-Z])|(?:then|or|in|on|from|for|if|when|which|where|that|button|menu|tab|pane)\b))/gm
const SEPARATOR = /\s?(?:-{1,2}>|[>›→»‣▸])\s?/g
const HEADING_SEPARATOR = /\s[>›→»‣▸]\s/
const FOR_WINDOWS = /^\s?\((?:on |in |for )?Windows\b/i

/**
 * An item that ends in "&" or a comma was broken off in the middle, so the path is refused.
 */
const isItem = (item: string) =>
  item.length <= ITEM_MAX && item.split(' ').length <= ITEM_WORDS_MAX && !/[&,]$/.test(item)

function proseMentions({ heading, body }: DocSection): MenuPathMention[] {
  // The pattern knows " > " alone, so emphasis is removed and other arrows are rewritten first:
  // "**File**->**Export**" becomes "File > Export".
  const text = body
    .replaceAll('**', '')
    .replace(/`([^`\s][^`]*)`/g, '$1')
    .replace(SEPARATOR, ' > ')
  return [...text.matchAll(IN_PROSE)].flatMap(({ 0: match, 1: written = '', index }) => {
    const path = written
      .split(' > ')
      .map((item) => trimEndChars(stripMd(item), '.,;: '))
      .filter(Boolean)
    const after = index + match.length
    // Looks just past the match: "Edit > Preferences (Windows)" is dropped.
    if (path.length < 2 || !path.every(isItem) || FOR_WINDOWS.test(text.slice(after, after + 20))) return []
    // The position counts in `text`, which may differ in length from `body`.
    return { path, section: heading, context: sentenceAround(text, index) }
  })
}

function headingMention({ heading, body }: DocSection): MenuPathMention[] {
  // Spaces around the separator are required here, so a heading such as "a>b" stays one item.
  const path = heading.split(HEADING_SEPARATOR).map((item) => item.trim())
  if (path.length < 2 || path.length > HEADING_ITEMS_MAX) return []
  if (path.some((item) => !item || item.length > ITEM_MAX)) return []
  return [{ path, section: heading, context: cutCharsSafe(firstParagraph(body), CAPS.summary) }]
}

/** Finds the ways through menus, such as "Choose File > Export > PDF". */
export function extractMenuPaths(sections: readonly DocSection[]): MenuPathMention[] {
  const found = new Map<string, MenuPathMention>()
  // Prose comes first, so its sentence is the context kept when a heading names the same path.
  for (const mention of [...sections.flatMap(proseMentions), ...sections.flatMap(headingMention)]) {
    // Paths that differ in case alone are one, spelled as first found.
    const key = mention.path.join(' > ').toLowerCase()
    if (!found.has(key)) found.set(key, mention)
  }
  return [...found.values()]
}
