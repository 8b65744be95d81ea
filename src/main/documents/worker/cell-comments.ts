import { SAXParser } from 'sax'
import { openArchive } from './word/archive.ts'
import { LONG_QUOTE, oneLine } from './word/comments.ts'
import { attribute } from './word/xml.ts'

export interface Sheet {
  name: string
  /** The text of each row, beginning with the first. */
  rows: string[]
}

interface Found {
  attributes: Record<string, string>
  text: string
}

/** Parsed when no relation names a part. The text of a part that one names but the archive lacks is empty, and throws. */
const NO_PART = '<none/>'

/** Returns the elements of a name, each with the text of the elements named `textIn` in it. */
function elementsIn(xml: string, name: string, textIn = name): Found[] {
  const found: Found[] = []
  let open = ''
  const parser = new SAXParser(true, { position: false, maxBufferLength: Number.POSITIVE_INFINITY })
  parser.onopentag = ({ name: tag, attributes }) => {
    open = tag.replace(/^.*:/, '')
    if (open === name) found.push({ attributes, text: '' })
  }
  parser.onclosetag = () => {
    open = ''
  }
  parser.ontext = (text) => {
    if (open === textIn) found.at(-1)!.text += text
  }
  parser.oncdata = parser.ontext
  parser.write(xml).close()
  return found
}

/** Returns no line for a comment without words. */
function lineOf({ name, rows }: Sheet, author = '', { attributes: { ref = '' }, text }: Found): string[] {
  const who = oneLine(author.replace(/^tc=\{.*/, '')) || 'Somebody'
  const said = oneLine(text)
  // Excel begins a note with its author.
  const words = said.startsWith(`${who}:`) ? said.slice(who.length + 1).trim() : said
  const row = rows[Number(ref.replace(/\D+/, '')) - 1]?.replace(LONG_QUOTE, '$1…')
  return words ? [`${who} on ${name}!${ref}${row ? ` in "${row}"` : ''}: ${words}`] : []
}

/** Returns a line for each comment on the cells of a workbook. Throws when they can't be read. */
export function readCellComments(bytes: Uint8Array, sheets: readonly Sheet[]): string[] {
  const { mainXml, xmlAt, pathOf, pathById, pathFrom } = openArchive(bytes)
  const people = elementsIn(xmlAt(pathOf('person')) || NO_PART, 'person')

  return elementsIn(mainXml, 'sheet').flatMap((element, at) => {
    const sheet = sheets[at]!
    const partOf = (type: string) => {
      const path = pathFrom(pathById(attribute(element, 'id')) ?? '', type)
      return path ? xmlAt(path) : NO_PART
    }
    const notes = partOf('comments')
    const authors = elementsIn(notes, 'author')
    const threads = elementsIn(partOf('threadedComment'), 'threadedComment', 'text')
    // For older programs, a note repeats each thread, and has its id in place of an author.
    const repeated = new Set(threads.map(({ attributes }) => `tc=${attributes.id}`))
    return [
      ...elementsIn(notes, 'comment', 't').flatMap((note) => {
        const author = authors[Number(note.attributes.authorId)]?.text
        return author && repeated.has(author) ? [] : lineOf(sheet, author, note)
      }),
      ...threads.flatMap((thread) => {
        const author = people.find(({ attributes }) => attributes.id === thread.attributes.personId)
        return lineOf(sheet, author?.attributes.displayName, thread)
      }),
    ]
  })
}
