/*
 * Reduces a page to plain lines: the ends of blocks become newlines while the tags still exist,
 * the remaining tags become spaces, and empty lines are dropped.
 */
import { cutCharsSafe } from '../util/cut-text.ts'
import { decodeEntities, replaceTags, visibleHtml } from './markup.ts'
import { PAGE_TEXT_CAP } from './normalize-text.ts'

const LINE_END =
  /<[bh]r\b[^<>]*>|<\/(?:p|div|section|article|header|footer|li|ul|ol|tr|table|h[1-6]|pre|blockquote|dd|dt|main|nav|aside)\s*>/gi

/** All the visible text of a page, one block on each line. */
export function textOf(html: string): string {
  const lined = visibleHtml(html)
    .replace(LINE_END, '\n')
    .replace(/<li\b[^<>]*>/gi, '\n- ')
  // Decoding waits until the tags are gone, or an escaped `&lt;b&gt;` would be removed as a tag.
  const lines = decodeEntities(replaceTags(lined, ' '), ' ')
    .split('\n')
    .map((line) => line.replace(/[ \t\f\v\r]+/g, ' ').trim())
  return cutCharsSafe(lines.filter(Boolean).join('\n'), PAGE_TEXT_CAP)
}
