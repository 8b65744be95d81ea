import { zipSync } from 'fflate'
import { type Archive, openArchive } from './archive.ts'
import { readComments } from './comments.ts'
import { readLetterheads } from './letterheads.ts'
import { readListNumbers } from './list-numbers.ts'
import { createRewriter } from './rewrite.ts'
import { byId, elementsOf, inside, writeXml, type XmlElement } from './xml.ts'

/** An address can be short in the file and stand in thousands of links. */
const HTML_MAX_CHARS = 10_000_000
/** The plain text would say "m 2" and "H 2 O". */
const SMALL: Record<string, string> = { sup: '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻', sub: '₀₁₂₃₄₅₆₇₈₉₊₋₋' }

interface WordText {
  html: string
  isCut: boolean
  /** A line for each. They are no part of the text. */
  comments: string[]
}

function commentsOn(texts: readonly XmlElement[], { sidePartAt, pathOf }: Archive): string[] {
  try {
    return readComments(texts, sidePartAt(pathOf('comments')), sidePartAt(pathOf('commentsExtended')))
  } catch {
    // The text can be read without them.
    return ['The comments on this document are damaged and could not be read.']
  }
}

/**
 * Converts a Word document to HTML. Mammoth tells neither how lists are numbered nor which elements it ignores, and a
 * small file can hold gigabytes. So the parts are cut and rewritten before mammoth reads them.
 */
export async function wordToHtml(bytes: Uint8Array): Promise<WordText> {
  const archive = openArchive(bytes)
  const { main, relations, partAt, pathOf, relationsOf } = archive
  const [styles, numbering, footnotes, endnotes] = ['styles', 'numbering', 'footnotes', 'endnotes'].map(
    (type) => partAt(pathOf(type)),
  )
  const body = inside(main, 'body')
  if (!body) throw new Error('The document has no text')
  const { headers, footers } = readLetterheads(archive)
  const texts = [main, footnotes, endnotes, ...headers, ...footers].filter((part) => part !== undefined)
  const comments = commentsOn(texts, archive)

  const rewrite = createRewriter({
    countLists: readListNumbers(styles, numbering),
    notes: {
      footnoteReference: byId(elementsOf(footnotes, 'footnote'), 'id'),
      endnoteReference: byId(elementsOf(endnotes, 'endnote'), 'id'),
    },
  })
  for (const part of [main, footnotes, endnotes]) if (part) rewrite(part)
  for (const part of [...headers, ...footers]) rewrite(part, { isLetterhead: true })
  body.children = [...headers, ...body.children, ...footers]

  const parts = {
    'word/document.xml': main,
    'word/_rels/document.xml.rels': relations,
    'word/styles.xml': styles,
    'word/footnotes.xml': footnotes,
    'word/_rels/footnotes.xml.rels': relationsOf(pathOf('footnotes')),
    'word/endnotes.xml': endnotes,
    'word/_rels/endnotes.xml.rels': relationsOf(pathOf('endnotes')),
  }
  const files = Object.entries(parts).flatMap(([path, part]) =>
    part ? [[path, new TextEncoder().encode(writeXml(part))]] : [],
  )
  const { default: mammoth } = await import('mammoth/mammoth.browser.min.js')
  const { value } = await mammoth.convertToHtml(
    { arrayBuffer: zipSync(Object.fromEntries(files), { level: 0 }).buffer },
    { convertImage: mammoth.images.imgElement(async () => ({ src: '' })) },
  )
  const html = value
    .replace(/<input type="checkbox"( checked="checked")? \/>/g, (_, isChecked) =>
      isChecked ? '[x]' : '[ ]',
    )
    .replace(/<(su[pb])>([\d+−-]+)<\/\1>/g, (_, kind, number) =>
      number.replace(/./g, (sign: string) => SMALL[kind]!.charAt('0123456789+-−'.indexOf(sign))),
    )
  const isCut = archive.isCut() || html.length > HTML_MAX_CHARS
  return { html: html.slice(0, HTML_MAX_CHARS), isCut, comments }
}
