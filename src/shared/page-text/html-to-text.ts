// Entities are decoded once, after the last tag is gone. Decoding earlier would turn "&lt;id&gt;" into a tag.

import { withoutCode } from './code-blocks.ts'
import {
  cleanInline,
  decodeEntities,
  elementsOf,
  replaceElements,
  replaceTags,
  withoutComments,
} from './markup.ts'
import { normalizeText, PAGE_TEXT_CAP } from './normalize-text.ts'
import { tableRows } from './table-rows.ts'

const MAIN_CONTENT_MIN = 2000
/** Each takes at least five characters, so a text never has more. */
const HEADINGS_MAX = PAGE_TEXT_CAP / 5
const HEADERS_MAX = 100
const NOT_CONTENT =
  'script|style|svg|noscript|template|iframe|object|embed|form|nav|footer|header|aside|button|select|canvas|math'

const innerText = (html: string) => replaceTags(html, '').trim()

function inlineMarkdown(html: string): string {
  if (!html.includes('<')) return html
  // Each step strips the tags within its element, so links come last: `<a href="/x"><b>Go</b></a>`
  // becomes `[**Go**](/x)` and keeps its stars.
  let text = replaceElements(html, 'kbd|code', ({ inner }) => `\`${innerText(inner)}\``)
  text = replaceElements(text, 'strong|b', ({ inner }) => `**${innerText(inner)}**`)
  text = replaceElements(text, 'a', ({ attributes, inner }) => {
    const [, href] = /\shref="((?:https?:|\/)[^"]*)"/i.exec(attributes) ?? []
    const label = innerText(inner)
    return href && label ? `[${label}](${href})` : label
  })
  return replaceTags(text, ' ')
}

const oneLineOf = (html: string) => cleanInline(inlineMarkdown(html))

function inlineHtml(html: string, keepNewlines = false): string {
  const text = decodeEntities(inlineMarkdown(html))
  return keepNewlines ? text : cleanInline(text)
}

function mainContent(html: string): string {
  const [main] = elementsOf(html, 'main')
  const [content] = main ? [main] : elementsOf(html, 'article')
  // The length is that of the markup, tags included. When the first `main` is too short the whole
  // page is used, and no `article` is tried.
  return content && content.inner.length > MAIN_CONTENT_MIN ? content.inner : html
}

/** The header of an article holds its title, beside menus and dates. */
const withTitlesOfHeaders = (html: string): string =>
  replaceElements(
    html,
    'header',
    ({ inner }) =>
      Array.from(elementsOf(inner, 'h1'), ({ start, end }) => inner.slice(start, end)).join('\n'),
    HEADERS_MAX,
  )

/** Questions that open their answer are a heading with a button in it, or a summary. */
const withOpenedAnswers = (html: string): string =>
  html.replace(/(<h[1-6]\b[^<>]*>\s*)<button\b[^<>]*>/gi, '$1').replace(/<(\/?)summary\b[^<>]*>/gi, '<$1h6>')

function pipeTable(table: string): string {
  // A bar inside a cell would read as a column border. Its entities are replaced too, because they
  // are decoded only later and would then turn into bars.
  const cellText = (cell: string) => oneLineOf(cell).replace(/\||&(?:#0*124|#x0*7c|vert|verbar);/gi, '/')
  const [header, ...rows] = [...tableRows(table)].map((cells) => cells.map(cellText))
  if (!header) return '\n'
  const lines = [header, header.map(() => '---'), ...rows].map((cells) => `| ${cells.join(' | ')} |`)
  return `\n\n${lines.join('\n')}\n\n`
}

function definitions(html: string): string {
  // Without the white space, a definition starts exactly where its term ends, so the four
  // characters checked below are enough to see `<dd>` or `<dd `.
  const joined = html.replace(/<\/dt>\s+(?=<dd[\s>])/gi, '</dt>')
  return replaceElements(joined, 'dt|dd', ({ name, inner, end }) => {
    const hasDefinition = name === 'dt' && /^<dd[\s>]/i.test(joined.slice(end, end + 4))
    return hasDefinition ? `\n- ${oneLineOf(inner)}: ` : `${oneLineOf(inner)}\n`
  })
}

/** Lists within lists would end the outer item, so their items become a part of its line. */
function withFlatLists(html: string): string {
  const flat = (list: string) =>
    list.replace(/<li(?=[\s>])[^<>]*>/gi, '\n- ').replace(/<\/?(?:ol|ul|li)(?=[\s>])[^<>]*>/gi, ' ')
  const parts: string[] = []
  let position = 0
  let depth = 0
  for (const { 0: tag, index } of html.matchAll(/<\/?[ou]l(?=[\s>])[^<>]*>/gi)) {
    const isEnd = tag[1] === '/'
    // Only the step from depth 1 to 2 cuts the text. Lists that are deeper still stay in the same
    // piece and are flattened with it.
    if (!isEnd && ++depth === 2) {
      parts.push(html.slice(position, index))
      position = index
    }
    // Back at depth 1, the piece since the cut is flattened and the closing tag is skipped.
    // "Choose one:" with the inner items Red and Blue thus ends as "Choose one: - Red - Blue" once
    // `oneLineOf` joins the lines.
    if (isEnd && depth > 0 && --depth === 1) {
      parts.push(flat(html.slice(position, index)))
      position = index + tag.length
    }
  }
  const rest = html.slice(position)
  // An inner list that is never closed leaves the depth above 1, so the tail is flattened as well.
  return parts.join('') + (depth > 1 ? flat(rest) : rest)
}

function listItems(html: string, marker: (index: number) => string): string {
  let index = 0
  return replaceElements(html, 'li', ({ inner }) => `\n${marker(index++)} ${oneLineOf(inner)}`)
}

/** Converts a page to Markdown-like text with its headings, lists, tables, code and links. */
export function htmlToText(html: string): string {
  // Titles and opened answers must be rescued before the next step, which deletes whole `header`
  // and `button` elements with their text.
  const page = withOpenedAnswers(withTitlesOfHeaders(withoutComments(mainContent(html))))
  const content = replaceElements(page, NOT_CONTENT, () => ' ')
  const { rest, restore } = withoutCode(content)
  let text = rest.replace(/<br\b[^<>]*>/gi, '\n')
  text = definitions(replaceElements(text, 'table', ({ inner }) => pipeTable(inner)))
  // Nested lists are flattened first because `elementsOf` ends an element at its first closing
  // tag, which would be that of the inner list. Each `ol` is a call of its own, so its numbers
  // start at 1.
  text = replaceElements(
    withFlatLists(text),
    'ol',
    ({ inner }) => `${listItems(inner, (index) => `${index + 1}.`)}\n`,
  )
  // Must follow the numbered lists, whose items would otherwise get dashes too.
  text = listItems(text, () => '-')
  text = replaceElements(
    text,
    'h[1-6]',
    ({ name, inner }) => `\n\n${'#'.repeat(Number(name[1]))} ${oneLineOf(inner)}\n\n`,
    HEADINGS_MAX,
  )
  // Newlines are kept here, since they now separate the headings, items and table rows built
  // above.
  text = inlineHtml(text.replace(/<\/(?:p|div|section|ul|ol|dl|blockquote|tr)\s*>/gi, '\n'), true)
  // Code returns after the last decoding because it was decoded when taken out: `&amp;lt;` in a
  // `pre` must end as `&lt;`, not as "<".
  return normalizeText(restore(text))
}
