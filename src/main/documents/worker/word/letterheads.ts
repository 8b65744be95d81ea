import type { Archive } from './archive.ts'
import { attribute, isOn, parseXml, textOf, type XmlElement } from './xml.ts'

/** Also finds what a part says after the place where it is cut, as sections are described after their text. */
function tagsIn(xml: string, name: string): (XmlElement | undefined)[] {
  const found = new Set<string>()
  for (const [, attributes] of xml.matchAll(
    new RegExp(`<(?:[^\\s<>/:]+:)?${name}(?=[\\s/>])([^<>]*?)/?>`, 'g'),
  ))
    found.add(attributes!)
  return Array.from(found, (attributes) =>
    parseXml(`<${name}${attributes}/>`, { characters: 0, elements: 1 }),
  )
}

/** Returns the headers and the footers that the sections of a document show, equal ones once. */
export function readLetterheads({ mainXml, xmlAt, partAt, pathOf, pathById }: Archive) {
  /** A section keeps the header of its first page, or of even pages, when the user turns that off. */
  const isUnused: Record<string, boolean> = {
    first: !tagsIn(mainXml, 'titlePg').some(isOn),
    even: !tagsIn(xmlAt(pathOf('settings')), 'evenAndOddHeaders').some(isOn),
  }
  function letterheads(kind: 'header' | 'footer'): XmlElement[] {
    const paths = tagsIn(mainXml, `${kind}Reference`)
      .filter((reference) => !isUnused[attribute(reference, 'type') ?? ''])
      .map((reference) => pathById(attribute(reference, 'id')))
    const byText = new Map<string, XmlElement>()
    for (const path of new Set(paths)) {
      const part = path && partAt(path)
      const text = part && textOf(part).trim()
      if (text && !byText.has(text)) byText.set(text, part)
    }
    return [...byText.values()]
  }
  return { headers: letterheads('header'), footers: letterheads('footer') }
}
