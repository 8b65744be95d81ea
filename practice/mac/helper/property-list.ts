/**
 * Parses a property list in XML into plain JavaScript values. tagsOf yields the tags one by one,
 * each with the text before it, and the nested functions of parsePropertyList all pull from that
 * one generator. So the order of reading is the state of the parser: whoever gets an opening tag
 * must consume everything up to its closing tag before another function asks for the next. Errors
 * are thrown at the first tag that doesn't fit.
 */
export type PropertyValue =
  string | number | bigint | boolean | Date | Uint8Array | PropertyValue[] | { [key: string]: PropertyValue }

interface Tag {
  name: string
  kind: 'open' | 'close' | 'empty'
  /** The text between this tag and the one before. */
  before: string
}

const entities: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }

/**
 * Decodes CDATA sections and entities in a single pass, so decoded text is not decoded again. What
 * stands in a CDATA section is returned as it is.
 */
function plainText(xml: string): string {
  return xml.replace(
    /<!\[CDATA\[([\s\S]*?)\]\]>|&(?:#x([\da-f]+)|#(\d+)|(\w+));/gi,
    (_, raw, hex, decimal, name) => {
      if (raw !== undefined) return raw
      // Without a name it is a numeric reference: `&#xe9;` is read as hexadecimal and `&#233;` as
      // decimal, and both give é.
      if (name === undefined) return String.fromCodePoint(hex ? Number.parseInt(hex, 16) : Number(decimal))
      const text = entities[name]
      if (text === undefined) throw new Error(`there is no entity &${name};`)
      return text
    },
  )
}

function* tagsOf(xml: string): Generator<Tag> {
  // Comments, processing instructions and the DOCTYPE go first, so that a tag inside a comment is
  // not taken for an element.
  const skipped = /<!--[\s\S]*?-->|<\?[\s\S]*?\?>|<!DOCTYPE[^>[]*(?:\[[\s\S]*?\])?\s*>/gi
  let end = 0
  const text = xml.replace(skipped, '')
  for (const match of text.matchAll(/<!\[CDATA\[[\s\S]*?\]\]>|<(\/?)([\w.:-]+)[^>]*?(\/?)>/g)) {
    const [whole, slash, name, empty] = match
    // A CDATA section matches without a name. `end` stays where it is, so the section remains part
    // of the next tag's `before`, and tags written inside it are not yielded.
    if (!name) continue
    yield { name, kind: slash ? 'close' : empty ? 'empty' : 'open', before: text.slice(end, match.index) }
    end = match.index + whole.length
  }
}

/** Reads a property list in its XML form. */
export function parsePropertyList(xml: string): PropertyValue {
  const tags = tagsOf(xml)
  const next = (): Tag => {
    const { value, done } = tags.next()
    if (done) throw new Error('the property list ends too early')
    return value
  }

  /** The text of the element that was just opened. */
  function readText(tag: Tag): string {
    if (tag.kind === 'empty') return ''
    const end = next()
    if (end.kind !== 'close' || end.name !== tag.name) throw new Error(`<${tag.name}> holds <${end.name}>`)
    return plainText(end.before)
  }

  function readValue(tag: Tag): PropertyValue {
    if (tag.kind === 'close') throw new Error(`</${tag.name}> closes nothing`)
    switch (tag.name) {
      case 'dict': {
        const entries: [string, PropertyValue][] = []
        for (const key of until(tag)) {
          if (key.name !== 'key') throw new Error(`a <dict> holds <${key.name}> where a <key> belongs`)
          // The arguments are evaluated from left to right: readText consumes the closing </key>,
          // and only then does next() reach the tag of the value.
          entries.push([readText(key), readValue(next())])
        }
        return Object.fromEntries(entries)
      }
      case 'array':
        // Array.from maps each element before it asks for another, so readValue has consumed a
        // nested element whole when until goes on.
        return Array.from(until(tag), readValue)
      case 'string':
        return readText(tag)
      case 'integer':
      case 'real': {
        const text = readText(tag).trim()
        const number = Number(text)
        if (text === '' || Number.isNaN(number)) throw new Error(`“${text}” is no number`)
        // 9007199254740993 would become 9007199254740992 as a number, so integers outside the safe
        // range are read again from their text as a bigint.
        return tag.name === 'integer' && !Number.isSafeInteger(number) ? BigInt(text) : number
      }
      case 'true':
      case 'false':
        // Consumes the closing tag of the long form <true></true>.
        readText(tag)
        return tag.name === 'true'
      case 'date':
        return new Date(readText(tag))
      case 'data':
        return Buffer.from(readText(tag), 'base64')
      default:
        throw new Error(`<${tag.name}> is no value`)
    }
  }

  /** The elements directly inside one. */
  function* until(parent: Tag): Generator<Tag> {
    if (parent.kind === 'empty') return
    let tag = next()
    for (; tag.kind !== 'close'; tag = next()) yield tag
    // For `<array><true/>` the next closing tag is </plist>, which ends the loop and is refused
    // here.
    if (tag.name !== parent.name) throw new Error(`<${parent.name}> holds </${tag.name}>`)
  }

  // The test comes before next(), so that input without any tags gets the message below and not
  // the one about an early end.
  const root = /<plist[\s>]/.test(xml) ? next() : undefined
  if (root?.name !== 'plist') throw new Error('this is no property list in XML')
  const [value, ...more] = Array.from(until(root), readValue)
  if (value === undefined || more.length > 0) throw new Error('a property list holds one value')
  return value
}
