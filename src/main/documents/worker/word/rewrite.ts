import { formulaText } from './formulas.ts'
import type { readListNumbers } from './list-numbers.ts'
import { attribute, elementsOf, inside, type XmlElement } from './xml.ts'

/** Mammoth ignores these with all that they hold, and reads through a smart tag. */
const LIKE_SMART_TAGS = ['bdo', 'dir', 'fldSimple', 'ruby', 'rubyBase', 'hdr', 'ftr']
/** Numbers that fill this room end behind the text that is used. */
const NUMBERS_MAX_CHARS = 250_000

interface Document {
  countLists: ReturnType<typeof readListNumbers>
  /** The notes by the name of the elements that refer to them, and by their ids. */
  notes: Readonly<Record<string, ReadonlyMap<string | undefined, XmlElement>>>
}

/** Returns a function that writes the numbers of lists into a part, and lets mammoth read what it would ignore. */
export function createRewriter({ countLists, notes }: Document) {
  let numbersRoom = NUMBERS_MAX_CHARS

  return (part: XmlElement, { isLetterhead = false } = {}): void => {
    const numberOf = countLists()
    const prefix = part.tag.slice(0, part.tag.length - part.name.length)
    const runOf = (text: string): XmlElement => {
      const attributes = { 'xml:space': 'preserve' }
      const content = { name: 't', tag: `${prefix}t`, attributes, children: [text] }
      return { name: 'r', tag: `${prefix}r`, attributes: {}, children: [content] }
    }
    /** A paragraph whose end is deleted goes on in the next one, so the number of that one stands before both. */
    let joined: XmlElement | undefined
    function visit(element: XmlElement): void {
      const { name, tag } = element
      if (name === 'del' || name === 'moveFrom' || (name === 'tr' && inside(element, 'trPr', 'del'))) return
      if (tag.endsWith(':oMath')) element.children = [runOf(formulaText(element))]
      if (LIKE_SMART_TAGS.includes(name) || /:oMath(?:Para)?$/.test(tag)) element.tag = `${prefix}smartTag`
      // The columns of headers and footers.
      if (name === 'ptab') element.tag = `${prefix}tab`
      if (notes[name]?.has(attribute(element, 'id')) === false) element.tag = `${prefix}proofErr`
      // These ids refer to relations of the letterhead, which mammoth doesn't read.
      if (isLetterhead)
        for (const key of Object.keys(element.attributes))
          if (key.startsWith('r:')) delete element.attributes[key]
      const end = name === 'p' ? inside(element, 'pPr', 'rPr') : undefined
      const first = joined ?? element
      if (name === 'p') joined = undefined
      if (name === 'p' && !inside(end, 'del') && !inside(end, 'moveFrom')) {
        const number = numbersRoom > 0 ? numberOf(element) : ''
        numbersRoom -= number.length
        if (number) first.children.splice(inside(first, 'pPr') ? 1 : 0, 0, runOf(`${number} `))
      }
      for (const child of elementsOf(element)) visit(child)
      if (inside(end, 'del')) joined = first
    }
    visit(part)
  }
}
