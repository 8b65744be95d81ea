import { withoutCode } from '../../shared/page-text/code-blocks.ts'
import { linkLines, type PageLink } from '../../shared/page-text/link-lines.ts'
import { markText } from '../../shared/page-text/marked-text.ts'
import { cleanInline, replaceElements, replaceTags, visibleHtml } from '../../shared/page-text/markup.ts'
import { attributeOf, attributePattern, baseAddress, pageLinks } from '../../shared/page-text/page-links.ts'
import { textOf } from '../../shared/page-text/plain-text.ts'
import { tableRows } from '../../shared/page-text/table-rows.ts'

const PROGRAM = /<script\b(?![^<>]*\btype\s*=\s*["']?application\/(?:ld\+)?json)[^<>]*>/i
/** A page with programs and less text than this probably shows more in a browser. */
const LITTLE_TEXT = 1500
const SCRIPTED_NOTE =
  '(This page runs scripts in a browser, so some of its content may be missing here. If it lacks what you need, open it and look.)'

const STYLE = attributePattern('style')

/** A page may hide what holds only in another state, such as "Sold out", but also the answer to a question in a list. */
const isHidden = (name: string, attributes: string) =>
  // Some pages show themselves only when their scripts have run.
  name !== 'html' &&
  name !== 'body' &&
  (/\shidden(?=[\s=/]|$)/i.test(attributes.replace(/"[^"]*"|'[^']*'/g, '')) ||
    /\bdisplay\s*:\s*none/i.test(attributeOf(attributes, STYLE)) ||
    (name === 'dialog' && !/\sopen\b/i.test(attributes)))

const isStruck = (name: string, attributes: string) =>
  /^(?:del|s|strike)$/.test(name) || /\bline-through/i.test(attributeOf(attributes, STYLE))

/** A table with longer cells lays out the page. */
const CELL_MAX = 1000

const onOwnLines = (html: string) => html.replace(/<t[dh](?=[\s>])/gi, '<br>$&')

/** One line for each row of the tables that hold no other table, and for each cell of the others. */
function withTableLines(html: string): string {
  const lined = html.split(/(?=<table[\s>])/i).map((table) => {
    if (!/^<table[\s>]/i.test(table)) return table
    const [from, to] = [table.search(/<t[rdh][\s>]/i), table.search(/<\/table\s*>/i)]
    const rows = [...tableRows(from < to ? table.slice(from, to) : '')].map((cells) =>
      cells.map((cell) => cleanInline(replaceTags(cell, ' '))),
    )
    if (rows.length === 0 || rows.flat().some(({ length }) => length > CELL_MAX)) return onOwnLines(table)
    const lines = rows.map((cells) => `<br>${cells.join(' | ')}`)
    return `${table.slice(0, from)}${lines.join('')}<br>${onOwnLines(table.slice(to))}`
  })
  return lined.join('')
}

const HAS_LINES = /<(?:br|div|p|li|tr)[\s/>]/i

/** The text of a page with its tables, code, struck prices and hidden parts told apart. */
function markedText(html: string): string {
  const { rest, restore } = withoutCode(html.replace(/<wbr\b[^<>]*>|&shy;|\u00ad/gi, ''))
  // A program's name must not fall apart at the tags that colour it.
  const coded = replaceElements(rest, 'code|kbd|samp', ({ inner }) =>
    HAS_LINES.test(inner) ? inner : replaceTags(inner, ''),
  )
  const struck = markText(coded, isStruck, ['~~', '~~'])
  const marked = markText(struck, isHidden, ['(hidden: ', ')'])
  return restore(textOf(withTableLines(marked).replace(/<option(?=[\s>])/gi, '<li'))).trim()
}

/** The links of the content first, because the list is cut. */
function* linksInOrder(content: string, html: string, address: string): Generator<PageLink> {
  const base = baseAddress(html, address)
  yield* pageLinks(content, base)
  yield* pageLinks(html, base)
}

/** Some pages put everything into a "nav". */
const HOLDS_CONTENT = /<(?:main|article)[\s>]/i

/** The page without its menus. What stands above the main content comes last, because a long text is cut. */
function contentOf(html: string): string {
  const content = replaceElements(visibleHtml(html), 'nav', ({ inner }) =>
    HOLDS_CONTENT.test(inner) ? inner : ' ',
  )
  const start = Math.max(0, content.search(/<main[\s>]/i))
  return `${content.slice(start)}<br>${content.slice(0, start)}`
}

/** The links and the text of a page, for the planner. The text comes last, because a reader may cut a long one. */
export function describePage(html: string, address: string): string {
  const content = contentOf(html)
  const text = markedText(content) || textOf(html)
  if (!text) return ''
  const links = linkLines(linksInOrder(content, html, address), { labelMax: 80, maxChars: 2500 })
  const head = [
    text.length < LITTLE_TEXT && PROGRAM.test(html) && SCRIPTED_NOTE,
    links.length > 0 && `Links:\n${links.join('\n')}`,
  ].filter(Boolean)
  return head.length > 0 ? [...head, `Text:\n${text}`].join('\n\n') : text
}
