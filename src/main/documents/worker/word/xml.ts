import { SAXParser } from 'sax'

export interface XmlElement {
  /** Word's own elements have no prefix here. */
  name: string
  tag: string
  attributes: Record<string, string>
  children: (XmlElement | string)[]
}

/** How much text and how many elements may still be kept. */
export interface Room {
  characters: number
  elements: number
}

const PIECE_CHARS = 65_536
const NAMESPACE =
  /^http:\/\/(?:schemas\.openxmlformats\.org\/wordprocessingml\/2006|purl\.oclc\.org\/ooxml\/wordprocessingml)\/main$/
/** All other text is white space between elements, which can fill gigabytes. */
const HAS_TEXT = /(?:^|:)t$|^instrText$/
const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

export const isFull = ({ characters, elements }: Room): boolean => characters < 0 || elements < 0

/** The prefix of Word's own elements, such as "w:". */
function ownPrefix(attributes: Record<string, string>): string {
  const declaration = Object.keys(attributes).find(
    (name) => /^xmlns(?::|$)/.test(name) && NAMESPACE.test(attributes[name]!.trim()),
  )
  return declaration?.includes(':') ? `${declaration.slice('xmlns:'.length)}:` : ''
}

/** Ends where the room does. Throws for damaged markup. */
export function parseXml(xml: string, room: Room): XmlElement | undefined {
  if (!xml) return undefined
  const top: XmlElement = { name: '', tag: '', attributes: {}, children: [] }
  const open = [top]
  let prefix: string | undefined
  /** The depth of an alternative for newer programs. The same text follows for older ones. */
  let hiddenFrom = Number.POSITIVE_INFINITY

  function addText(text: string): void {
    const { name, children } = open.at(-1)!
    if (open.length > hiddenFrom || !HAS_TEXT.test(name)) return
    const isShown = name !== 'instrText'
    children.push(isShown ? text.slice(0, Math.max(0, room.characters)) : text)
    if (isShown) room.characters -= text.length
  }

  // Word writes whole drawings into attributes.
  const parser = new SAXParser(true, { position: false, maxBufferLength: Number.POSITIVE_INFINITY })
  parser.ontext = addText
  parser.oncdata = addText
  parser.onopentag = ({ name: tag, attributes }) => {
    prefix ??= ownPrefix(attributes)
    const name = tag.startsWith(prefix) ? tag.slice(prefix.length) : tag
    const element = { name, tag, attributes, children: [] }
    if (name.endsWith(':Choice')) hiddenFrom = Math.min(hiddenFrom, open.length)
    if (open.length < hiddenFrom) {
      open.at(-1)!.children.push(element)
      room.elements--
    }
    open.push(element)
  }
  parser.onclosetag = () => {
    open.pop()
    if (open.length <= hiddenFrom) hiddenFrom = Number.POSITIVE_INFINITY
  }
  // The parser throws what it finds damaged at the next call.
  for (let at = 0; at < xml.length && !isFull(room); at += PIECE_CHARS)
    parser.write(xml.slice(at, at + PIECE_CHARS))
  if (!isFull(room)) parser.close()
  return elementsOf(top)[0]
}

const escaped = (text: string): string => text.replace(/[&<>"]/g, (sign) => ESCAPES[sign]!)

export function writeXml({ tag, attributes, children }: XmlElement): string {
  const start = Object.entries(attributes).map(([name, value]) => ` ${name}="${escaped(value)}"`)
  const inner = children.map((node) => (typeof node === 'string' ? escaped(node) : writeXml(node)))
  return `<${tag}${start.join('')}>${inner.join('')}</${tag}>`
}

export const elementsOf = (parent: XmlElement | undefined, name?: string): XmlElement[] =>
  (parent?.children ?? []).filter(
    (node): node is XmlElement => typeof node !== 'string' && (!name || node.name === name),
  )

/** The first child with the first name, its first child with the second name, and so on. */
export const inside = (parent: XmlElement | undefined, ...names: string[]): XmlElement | undefined =>
  names.reduce((element, name) => elementsOf(element, name)[0], parent)

/** An attribute by its name without a prefix. */
export function attribute(
  element: Pick<XmlElement, 'attributes'> | undefined,
  name: string,
): string | undefined {
  const { attributes = {} } = element ?? {}
  const key = Object.keys(attributes).find((key) => key === name || key.endsWith(`:${name}`))
  return key && attributes[key]
}

export const valueAt = (parent: XmlElement | undefined, ...names: string[]): string | undefined =>
  attribute(inside(parent, ...names), 'val')

export const isOn = (element: Pick<XmlElement, 'attributes'> | undefined): boolean =>
  element !== undefined && !/^(?:0|false|off)$/.test(attribute(element, 'val') ?? '')

export const byId = (elements: XmlElement[], name: string): Map<string | undefined, XmlElement> =>
  new Map(elements.map((element) => [attribute(element, name), element]))

export const textOf = (element: XmlElement): string =>
  element.children
    .map((node) => (typeof node !== 'string' ? textOf(node) : element.name === 't' ? node : ''))
    .join('')
