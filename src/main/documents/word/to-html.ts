/**
 * Turns the bytes of a Word document into HTML. Each part that is needed is unzipped alone and
 * parsed into a tree of these elements, within limits on characters and elements. The trees are
 * then changed in place: list numbers and formulas become plain runs of text, and headers and
 * footers move into the body. Only after that are they written back to XML, zipped and given to
 * mammoth, whose HTML gets a last clean-up. Styles, numbering and notes must be parsed before the
 * rewriting, which looks them up. The flag for a cut and the room for numbers are shared by all
 * parts.
 */
interface Element {
  /** Word's own elements have no prefix here. */
  name: string
  /**
   * The name with its prefix, as the file has it. Writing uses this one, so a new tag changes what
   * mammoth sees while the name still tells what the element was.
   */
  tag: string
  /**
   * The raw source, with the space before it, so it can be written back as it is.
   */
  attributes: string
  /**
   * Texts stay escaped as in the XML, so writing only has to join them.
   */
  children: (Element | string)[]
}

interface Level {
  start: number
  format: string
  /**
   * A pattern such as "%1.%2.", where each digit stands for the number of that level, counted from
   * 1.
   */
  text: string
  /** Levels up to this one, counted from 1, make it begin anew. */
  restart: number
  /**
   * Numbers of all levels are then shown as digits, whatever their own formats.
   */
  isLegal: boolean
  /**
   * A paragraph in this style is on this level, unless it names a level itself.
   */
  style: string | undefined
}

interface List {
  /** Lists with the same id share their counts. */
  id: string | undefined
  /**
   * By level from 0. It can have holes, so a lookup may give undefined.
   */
  levels: Level[]
  /** What a level begins with when this list first uses it. */
  starts: Map<number, number>
}

/**
 * Converts a Word document to HTML. Mammoth tells neither how lists are numbered nor which elements it ignores, and a
 * small file can hold gigabytes. So the parts are cut and rewritten before mammoth reads them.
 *
 * It runs in a worker, from its source text, and can use nothing else of this module.
 */
export async function toHtml(
  load: NodeJS.Require,
  bytes: Uint8Array,
): Promise<{ html: string; isCut: boolean }> {
  // Compared with the unpacked size that the zip declares. A larger part is treated as absent,
  // which for the main one means an error.
  const PART_MAX_BYTES = 100_000_000
  /** An address can be short in the file and stand in thousands of links. */
  const HTML_MAX_CHARS = 10_000_000
  /** Some programs write every letter outside of English as "&#1234;". */
  const ENTITY_MAX = 8
  // Parsing counts these down, so they are copied first. The main part gets a copy of its own and
  // all others share one.
  const ROOM = { characters: 250_000, elements: 500_000 }
  // The group holds the prefix, and is undefined where the namespace is the default one.
  const OWN_NAMESPACE =
    /xmlns(?::([^\s=]+))?\s*=\s*["']http:\/\/(?:schemas\.openxmlformats\.org\/wordprocessingml\/2006|purl\.oclc\.org\/ooxml\/wordprocessingml)\/main["']/
  // Sticky, so that it matches at lastIndex or not at all. The groups are the slash of an end tag,
  // the name, the attributes and the slash of an empty element.
  const TAG = /<(\/?)([^\s<>/"'=]+)((?:\s+[^\s<>/"'=]+\s*=\s*(?:"[^"<]*"|'[^'<]*'))*)\s*(\/?)>/y
  // The group holds the text of a CDATA section; the rest is dropped. A document type with a
  // bracket, as one that defines entities has, doesn't match and so counts as damage.
  const OTHER_MARKUP = /<(?:\?[\s\S]*?\?>|!--[\s\S]*?-->|!\[CDATA\[([\s\S]*?)\]\]>|![^<>[]*>)/y
  /** Mammoth ignores these with all that they hold, and reads through a smart tag. */
  const LIKE_SMART_TAGS = new Set(['bdo', 'dir', 'fldSimple', 'ruby', 'rubyBase', 'hdr', 'ftr'])
  const LATIN = 'abcdefghijklmnopqrstuvwxyz'
  // Without ё, й, ъ and ь, which leaves 29 letters to count with.
  const RUSSIAN = 'абвгдежзиклмнопрстуфхцчшщыэюя'
  const ALPHABETS: Record<string, string> = {
    lowerLetter: LATIN,
    upperLetter: LATIN.toUpperCase(),
    russianLower: RUSSIAN,
    russianUpper: RUSSIAN.toUpperCase(),
  }
  // The order matters: the greatest value comes first, and each is taken out before the next.
  // Nothing above 100 is needed, as LETTERS_MAX is 399.
  const ROMAN = Object.entries({ c: 100, xc: 90, l: 50, xl: 40, x: 10, ix: 9, v: 5, iv: 4, i: 1 })
  /** Higher numbers are written as digits. */
  const LETTERS_MAX = 399
  const LEVELS = 9
  const LEVEL_TEXT_MAX = 255
  /** Styles can be based on each other in a circle. */
  const STYLES_MAX = 20
  /** What stands between the parts of a function, a matrix and lines of equations. */
  const FORMULA_GAPS: Record<string, string> = { func: ' ', mr: ' ', m: '; ', eqArr: '; ' }
  /** The plain text would say "m 2" and "H 2 O". */
  const SMALL: Record<string, string> = { sup: '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻', sub: '₀₁₂₃₄₅₆₇₈₉₊₋₋' }
  const CHECK_MARK = /[\u2610-\u2612\u2713-\u2718]/

  const { unzipSync, zipSync }: typeof import('fflate') = load('fflate')
  let isCut = false
  /** Numbers that fill this room end behind the text that is used. */
  let numbersRoom = ROOM.characters

  /** Ends where the room does. Throws for a part whose elements are not closed. */
  function parse(xml: string, room: typeof ROOM): Element | undefined {
    // A nameless root that is never closed, so there is always an open element to add to.
    const top: Element = { name: '', tag: '', attributes: '', children: [] }
    const open = [top]
    const [namespace, ownPrefix] = OWN_NAMESPACE.exec(xml.slice(0, 20_000)) ?? []
    const prefix = ownPrefix ? `${ownPrefix}:` : ''
    /** The depth of an alternative for newer programs. The same text follows for older ones. */
    let hiddenFrom = Number.POSITIVE_INFINITY
    const addText = (text: string) => {
      if (!text || open.length > hiddenFrom) return
      const { name, children } = open.at(-1)!
      // The limit is for escaped text, in which one character can take several. With the full room
      // that is 2,000,000.
      const end = ENTITY_MAX * room.characters
      const isText = name === 't' || name === 'm:t'
      // A longer text is cut, and the cut then drops half an entity or half a surrogate pair at
      // its end, which would break the XML.
      if (!isText || text.length <= end) children.push(text)
      else children.push(text.slice(0, end).replace(/(?:&[^;]*|[\ud800-\udbff])$/, ''))
      // An entity counts as the one character it stands for. Text outside of text elements takes
      // no room.
      if (isText) room.characters -= text.replace(/&[^;]*;/g, '&').length
    }
    for (let at = xml.indexOf('<'); at >= 0; ) {
      const isTag = !/[!?]/.test(xml.charAt(at + 1))
      const pattern = isTag ? TAG : OTHER_MARKUP
      pattern.lastIndex = at
      const found = pattern.exec(xml)
      if (!found) throw new Error('The markup is damaged')
      if (isTag) {
        const [, isEnd, tag = '', attributes = '', isEmpty] = found
        if (!isEnd) {
          const name = namespace && tag.startsWith(prefix) ? tag.slice(prefix.length) : tag
          const element = { name, tag, attributes, children: [] }
          // An example: with 5 elements open, this becomes 5 and the alternative itself is not
          // added. What it holds sees 6 or more open and is dropped too. After its end tag 5 are
          // left, and the text counts again. The minimum keeps the outermost of nested ones.
          if (name.endsWith(':Choice')) hiddenFrom = Math.min(hiddenFrom, open.length)
          if (open.length < hiddenFrom) {
            open.at(-1)!.children.push(element)
            room.elements--
          }
          // Hidden elements are also kept here, so that their end tags find their match.
          open.push(element)
        }
        if (isEnd || isEmpty) {
          if (open.length === 1 || open.pop()!.tag !== tag) throw new Error('An element is not closed')
          if (open.length <= hiddenFrom) hiddenFrom = Number.POSITIVE_INFINITY
        }
      } else
        addText((found[1] ?? '').replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;'))
      at = xml.indexOf('<', pattern.lastIndex)
      if (at >= 0) addText(xml.slice(pattern.lastIndex, at))
      // What is still open already hangs in the tree, so a cut tree is whole and gets all its end
      // tags when it is written. A room that is used up stays so, and ends each later part that
      // shares it near its beginning.
      if (room.elements < 0 || room.characters < 0) {
        isCut = true
        return elementsOf(top)[0]
      }
    }
    if (open.length > 1) throw new Error('An element is not closed')
    return elementsOf(top)[0]
  }

  function written({ tag, attributes, children }: Element): string {
    const inner = children.map((node) => (typeof node === 'string' ? node : written(node)))
    return `<${tag}${attributes}>${inner.join('')}</${tag}>`
  }

  const elementsOf = (parent: Element | undefined, name?: string): Element[] =>
    (parent?.children ?? []).filter(
      (node): node is Element => typeof node !== 'string' && (!name || node.name === name),
    )
  // Follows the first child of each name. A missing step gives undefined, which the next ones pass
  // on.
  const inside = (parent: Element | undefined, ...names: string[]): Element | undefined =>
    names.reduce((element, name) => elementsOf(element, name)[0], parent)
  // The name may follow a space or a colon, so any prefix fits. The value stays escaped, and an
  // empty one is an empty string, not undefined.
  const attribute = (element: Pick<Element, 'attributes'> | undefined, name: string): string | undefined => {
    const found = new RegExp(`[\\s:]${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`).exec(element?.attributes ?? '')
    return found?.[1] ?? found?.[2]
  }
  const valueAt = (parent: Element | undefined, ...names: string[]): string | undefined =>
    attribute(inside(parent, ...names), 'val')
  // An element without a value is on; a missing element is off.
  const isOn = (element: Pick<Element, 'attributes'> | undefined): boolean =>
    element !== undefined && !/^(?:0|false|off)$/.test(attribute(element, 'val') ?? '')
  const byId = (elements: Element[], name: string) =>
    new Map(elements.map((element) => [attribute(element, name), element]))
  const textOf = (element: Element): string =>
    element.children
      .map((node) => (typeof node !== 'string' ? textOf(node) : element.name === 't' ? node : ''))
      .join('')

  function xmlOf(path: string): string | undefined {
    const part = unzipSync(bytes, {
      filter: ({ name, originalSize }) => name === path && originalSize <= PART_MAX_BYTES,
    })[path]
    return part && new TextDecoder().decode(part)
  }

  const room = { ...ROOM }
  const partAt = (path: string) => parse(xmlOf(path) ?? '', room)
  // "word/document.xml" gives "word/_rels/document.xml.rels", and the empty path gives
  // "_rels/.rels", which names the main part.
  const relationsOf = (path: string) => partAt(path.replace(/[^/]*$/, '_rels/$&.rels'))
  /** The path of a part that another one names. */
  const targetOf = (relation: Element | undefined, from: string): string | undefined => {
    const target = attribute(relation, 'Target')
    // A leading slash means the root of the zip, and else the target is relative to the folder of
    // the other part. The replacement is a function because a "$" in a string would have a meaning
    // of its own.
    return target?.startsWith('/') ? target.slice(1) : target && from.replace(/[^/]*$/, () => target)
  }
  const relatedTo = (relations: Element | undefined, type: string) =>
    elementsOf(relations).find((relation) => attribute(relation, 'Type')?.endsWith(`/${type}`))

  const mainPath = targetOf(relatedTo(relationsOf(''), 'officeDocument'), '') ?? 'word/document.xml'
  const mainXml = xmlOf(mainPath)
  if (!mainXml) throw new Error('The document has no text')
  const relations = relationsOf(mainPath)
  const pathOf = (type: string) => targetOf(relatedTo(relations, type), mainPath) ?? `word/${type}.xml`
  const main = parse(mainXml, { ...ROOM })
  const [styles, numbering, footnotes, endnotes] = ['styles', 'numbering', 'footnotes', 'endnotes'].map(
    (type) => partAt(pathOf(type)),
  )

  const stylesById = byId(elementsOf(styles, 'style'), 'styleId')
  const defaultStyle = elementsOf(styles, 'style').find(
    (style) =>
      attribute(style, 'type') === 'paragraph' && /^(?:1|true|on)$/.test(attribute(style, 'default') ?? ''),
  )
  const numsById = byId(elementsOf(numbering, 'num'), 'numId')
  const formatsById = byId(elementsOf(numbering, 'abstractNum'), 'abstractNumId')
  // The keys are the names of the elements that refer to a note, so a visit can look up any
  // element by its name.
  const notes: Record<string, Map<string | undefined, Element>> = {
    footnoteReference: byId(elementsOf(footnotes, 'footnote'), 'id'),
    endnoteReference: byId(elementsOf(endnotes, 'endnote'), 'id'),
  }
  const lists = new Map<string, List>()

  function levelsOf(parent: Element | undefined): Level[] {
    const levels: Level[] = []
    for (const level of elementsOf(parent, 'lvl')) {
      const text = valueAt(level, 'lvlText') ?? ''
      const at = Number(attribute(level, 'ilvl') ?? 0)
      // Also skips a level that isn't a number, since NaN is not below anything.
      if (at < LEVELS)
        levels[at] = {
          start: Number(valueAt(level, 'start') ?? 0),
          format: valueAt(level, 'numFmt') ?? 'decimal',
          text: text.length > LEVEL_TEXT_MAX ? '' : text,
          restart: Number(valueAt(level, 'lvlRestart') ?? at),
          isLegal: isOn(inside(level, 'isLgl')),
          style: valueAt(level, 'pStyle'),
        }
    }
    return levels
  }

  function listOf(numId: string): List {
    const known = lists.get(numId)
    if (known) return known
    const num = numsById.get(numId)
    // Stays that of the list itself even if its format comes from a style below, because the
    // counts are kept by it.
    const id = valueAt(num, 'abstractNumId')
    let format = formatsById.get(id)
    // The format can be a mere pointer to a style, whose own list then leads to the real levels.
    const link = valueAt(format, 'numStyleLink')
    if (link) {
      const linked = numsById.get(valueAt(stylesById.get(link), 'pPr', 'numPr', 'numId'))
      format = formatsById.get(valueAt(linked, 'abstractNumId'))
    }
    const list: List = { id, levels: levelsOf(format), starts: new Map() }
    for (const override of elementsOf(num, 'lvlOverride')) {
      const start = valueAt(override, 'startOverride')
      if (start) list.starts.set(Number(attribute(override, 'ilvl')), Number(start))
      // Replaces only the levels that the override describes, as holes are not copied. The array
      // was made for this list, so others keep theirs.
      Object.assign(list.levels, levelsOf(override))
    }
    lists.set(numId, list)
    return list
  }

  function numberText(number: number, format: string): string {
    const alphabet = ALPHABETS[format]
    if (format === 'none' || format === 'bullet') return ''
    if (format === 'decimalZero') return String(number).padStart(2, '0')
    // Zero and negative numbers have no letters either, so they too stay digits.
    if (number < 1 || number > LETTERS_MAX) return String(number)
    // Past the end of the alphabet the letter is repeated: 28 is the second letter, and 28 / 26
    // rounded up is 2, so "bb".
    if (alphabet)
      return alphabet.charAt((number - 1) % alphabet.length).repeat(Math.ceil(number / alphabet.length))
    if (!format.endsWith('Roman')) return String(number)
    // For 14, "x" leaves 4 and "iv" leaves 0, so "xiv".
    let rest = number
    const roman = ROMAN.map(([letters, value]) => {
      const times = Math.floor(rest / value)
      rest -= times * value
      return letters.repeat(times)
    }).join('')
    return format === 'upperRoman' ? roman.toUpperCase() : roman
  }

  /** A formula as it would be typed, such as "x^2" or "(a+b)/2". */
  function formulaText(element: Element): string {
    const kindOf = ({ tag }: Element) => tag.replace(/^.*:/, '')
    const kind = kindOf(element)
    if (element.name === 'del') return ''
    if (kind === 't') return element.children.filter((node) => typeof node === 'string').join('')
    const child = (name: string, parent?: Element) =>
      elementsOf(parent ?? element).find((node) => kindOf(node) === name)
    // A number or a single character stands alone, and anything longer gets parentheses, so that
    // "a+b" over "2" reads "(a+b)/2". An empty part also drops the sign before it.
    const grouped = (name: string, before = '') => {
      const part = child(name)
      const text = part ? formulaText(part) : ''
      if (!text) return ''
      return before + (/^(?:[\d.,]+|.)$/u.test(text) ? text : `(${text})`)
    }
    // An empty sign in the file is kept, as for a brace that is open on one side. Only a missing
    // one gets the usual sign.
    const sign = (name: string, otherwise: string) =>
      attribute(child(name, child(`${kind}Pr`)), 'val') ?? otherwise
    const limits = () => grouped('sub', '_') + grouped('sup', '^') + grouped('lim', '_')
    if (kind === 'f') return `${grouped('num')}/${grouped('den')}`
    if (/^(?:sSup|sSub|sSubSup|limLow)$/.test(kind)) return grouped('e') + limits()
    if (kind === 'rad') {
      const degree = grouped('deg')
      return degree ? `${grouped('e')}^(1/${degree})` : `√${grouped('e')}`
    }
    if (kind === 'nary') return `${sign('chr', '∫')}${limits()} ${grouped('e')}`
    const parts = elementsOf(element).map(formulaText).filter(Boolean)
    if (kind === 'd') return sign('begChr', '(') + parts.join(sign('sepChr', '|')) + sign('endChr', ')')
    return parts.join(FORMULA_GAPS[kind] ?? '')
  }

  /** Writes the numbers of lists into the text, and lets mammoth read what it would ignore. */
  function rewrite(part: Element, isLetterhead = false): void {
    // By the id of the format, so lists that share one go on counting together. Both this and the
    // set below are new for each part, so notes and headers don't continue the numbers of the
    // body.
    const counts = new Map<string | undefined, (number | undefined)[]>()
    const begun = new Set<string>()

    function numberOf(paragraph: Element): string {
      const properties = inside(paragraph, 'pPr')
      const own = inside(properties, 'numPr')
      const inherited: Element[] = []
      let style = stylesById.get(valueAt(properties, 'pStyle')) ?? defaultStyle
      // From the paragraph's own style to what it is based on, so the nearest one that says
      // something wins.
      for (; style && inherited.length < STYLES_MAX; style = stylesById.get(valueAt(style, 'basedOn')))
        inherited.push(style)
      const firstOf = (find: (style: Element) => string | number | undefined) =>
        inherited.map(find).find((value) => value !== undefined)
      const numId = valueAt(own, 'numId') ?? firstOf((style) => valueAt(style, 'pPr', 'numPr', 'numId'))
      // Zero takes a paragraph out of the list that its style would put it in.
      if (!numId || numId === '0') return ''
      const { id, levels, starts } = listOf(String(numId))
      const at = Number(
        valueAt(own, 'ilvl') ??
          firstOf((style) => {
            const level = levels.findIndex((level) => level?.style === attribute(style, 'styleId'))
            return level < 0 ? valueAt(style, 'pPr', 'numPr', 'ilvl') : level
          }) ??
          0,
      )
      const level = levels[at]
      if (!level) return ''
      const numbers = counts.get(id) ?? []
      counts.set(id, numbers)
      const before = numbers[at]
      // Holds only for the first paragraph of this list on this level. Later ones count on, or
      // they would all show the same number.
      const start = begun.has(`${numId} ${at}`) ? undefined : starts.get(at)
      begun.add(`${numId} ${at}`)
      numbers[at] = start ?? (before === undefined ? level.start : before + 1)
      // After 1, 1.1 and 1.2, a new 2 clears the second level, so the next one there is 2.1. A
      // level whose restart is 0 is never cleared, and with 1 only the top level clears it.
      for (const deeper of numbers.keys())
        if (deeper > at && at < (levels[deeper]?.restart ?? deeper)) numbers[deeper] = undefined
      // Bullets become dashes, one more for each level, but a box or a check mark is kept because
      // it says something.
      if (level.format === 'bullet') {
        const dashes = level.text.trim() && '-'.repeat(at + 1)
        return CHECK_MARK.test(level.text) ? `${dashes} ${level.text}` : dashes
      }
      return level.text.replace(/%([1-9])/g, (_, digit) => {
        // A level that has not been counted yet shows its start, as in a list that begins on its
        // second level.
        const { start = 0, format = 'none' } = levels[digit - 1] ?? {}
        return numberText(numbers[digit - 1] ?? start, level.isLegal ? 'decimal' : format)
      })
    }

    // Taken from the root of the part, so that the new elements are in Word's namespace there.
    const prefix = part.tag.slice(0, part.tag.length - part.name.length)
    const runOf = (text: string): Element => {
      const content = { name: 't', tag: `${prefix}t`, attributes: ' xml:space="preserve"', children: [text] }
      return { name: 'r', tag: `${prefix}r`, attributes: '', children: [content] }
    }
    /** A paragraph whose end is deleted goes on in the next one, so the number of that one stands before both. */
    let joined: Element | undefined
    function visit(element: Element): void {
      const { name, tag } = element
      // What is deleted or moved away is not visited, so it takes no number from the paragraphs
      // after it.
      if (name === 'del' || name === 'moveFrom' || (name === 'tr' && inside(element, 'trPr', 'del'))) return
      // The formula becomes a single run before the children are visited, so nothing of its old
      // parts is written.
      if (tag.endsWith(':oMath')) element.children = [runOf(formulaText(element))]
      if (LIKE_SMART_TAGS.has(name) || /:oMath(?:Para)?$/.test(tag)) element.tag = `${prefix}smartTag`
      // For a reference whose note is not there, which can also be because its part was cut. Other
      // elements give undefined here, not false, and are left alone.
      if (notes[name]?.has(attribute(element, 'id')) === false) element.tag = `${prefix}proofErr`
      // These ids belong to the relations of the header or footer. In the body, the same id would
      // lead to a target of the main document.
      if (isLetterhead)
        element.attributes = element.attributes.replace(/\sr:\w+\s*=\s*(?:"[^"]*"|'[^']*')/g, '')
      const end = name === 'p' ? inside(element, 'pPr', 'rPr') : undefined
      const first = joined ?? element
      if (name === 'p') joined = undefined
      // A paragraph without its own end takes no number. If A has a deleted end and B after it is
      // number 2, the "2." is put at the start of A.
      if (name === 'p' && !inside(end, 'del') && !inside(end, 'moveFrom')) {
        const number = numbersRoom > 0 ? numberOf(element) : ''
        numbersRoom -= number.length
        // The properties have to stay the first child, so the number goes behind them.
        if (number) first.children.splice(inside(first, 'pPr') ? 1 : 0, 0, runOf(`${number} `))
      }
      for (const child of elementsOf(element)) visit(child)
      if (inside(end, 'del')) joined = first
    }
    visit(part)
  }

  const relationsById = byId(elementsOf(relations), 'Id')
  /** Also finds what a part says after the place where it is cut, as sections are described after their text. */
  const tagsIn = (xml: string, name: string) =>
    Array.from(xml.matchAll(new RegExp(`[<:]${name}(?=[\\s/>])([^<>]*)`, 'g')), ([, attributes = '']) => ({
      attributes,
    }))
  /** A section keeps the header of its first page, or of even pages, when the user turns that off. */
  const isUnused: Record<string, boolean> = {
    first: !tagsIn(mainXml, 'titlePg').some(isOn),
    even: !tagsIn(xmlOf(pathOf('settings')) ?? '', 'evenAndOddHeaders').some(isOn),
  }
  /** The headers or footers that the sections show. */
  function letterheads(kind: 'header' | 'footer'): Element[] {
    // Read from the source and not from the tree, which may have been cut before the sections are
    // described.
    const paths = tagsIn(mainXml!, `${kind}Reference`)
      .filter((reference) => !isUnused[attribute(reference, 'type') ?? ''])
      .map((reference) => targetOf(relationsById.get(attribute(reference, 'id')), mainPath))
    // Sections often repeat a header, so each text is taken once, and empty ones not at all.
    const byText = new Map<string, Element>()
    for (const path of new Set(paths)) {
      const part = path && partAt(path)
      const text = part && textOf(part).trim()
      if (!text || byText.has(text)) continue
      rewrite(part, true)
      byText.set(text, part)
    }
    return [...byText.values()]
  }

  for (const part of [main, footnotes, endnotes]) if (part) rewrite(part)
  const body = inside(main, 'body')
  if (!main || !body) throw new Error('The document has no text')
  // The roots of headers and footers were renamed like smart tags, so mammoth reads their
  // paragraphs as part of the body.
  body.children = [...letterheads('header'), ...body.children, ...letterheads('footer')]

  // The parts go to fixed paths, whatever they were called. The numbering is left out, since its
  // numbers are in the text by now.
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
    part ? [[path, new TextEncoder().encode(written(part))]] : [],
  )
  const { convertToHtml, images }: typeof import('mammoth') = load('mammoth/mammoth.browser.min.js')
  // Stored without compression, as it is unpacked again at once. The callback for images reads
  // none, so none has to be in the zip.
  const { value } = await convertToHtml(
    { arrayBuffer: zipSync(Object.fromEntries(files), { level: 0 }).buffer },
    { convertImage: images.imgElement(async () => ({ src: '' })) },
  )
  // Digits and signs alone become small characters, so a raised "10" gives "¹⁰", while a raised
  // "th" keeps its element.
  const html = value
    .replace(/<input type="checkbox"( checked="checked")? \/>/g, (_, isChecked) =>
      isChecked ? '[x]' : '[ ]',
    )
    .replace(/<(su[pb])>([\d+−-]+)<\/\1>/g, (_, kind, number) =>
      number.replace(/./g, (sign: string) => SMALL[kind]!.charAt('0123456789+-−'.indexOf(sign))),
    )
  // Counts characters of HTML and not of text, and can end inside a tag.
  return { html: html.slice(0, HTML_MAX_CHARS), isCut: isCut || html.length > HTML_MAX_CHARS }
}
