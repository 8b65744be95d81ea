/*
 * Works out the number or bullet before each list paragraph from the definitions in the styles and
 * the numbering. `readListNumbers` indexes both, and each call of the function it returns starts
 * empty counts. For a paragraph, `placeOf` finds the list and level, `listOf` builds and caches
 * the levels, and the counts advance before the level's text is filled in. So each paragraph must
 * be passed once, in the order of the text.
 */
import { attribute, byId, elementsOf, inside, isOn, valueAt, type XmlElement } from './xml.ts'

interface Level {
  start: number
  format: string
  /**
   * A template in which "%1" stands for the number of the highest level, which is at index 0 in
   * `levels`.
   */
  text: string
  /** Levels up to this one, counted from 1, make it begin anew. */
  restart: number
  isLegal: boolean
  style: string | undefined
}

interface List {
  /** Lists with the same id share their counts. */
  id: string | undefined
  levels: Level[]
  /** What a level begins with when this list first uses it. */
  starts: Map<number, number>
}

const LATIN = 'abcdefghijklmnopqrstuvwxyz'
const RUSSIAN = 'абвгдежзиклмнопрстуфхцчшщыэюя'
const ALPHABETS: Record<string, string> = {
  lowerLetter: LATIN,
  upperLetter: LATIN.toUpperCase(),
  russianLower: RUSSIAN,
  russianUpper: RUSSIAN.toUpperCase(),
}
/**
 * Must run from large to small, as `numberText` takes each value as often as it fits: 14 gives
 * "x", then "iv".
 */
const ROMAN = Object.entries({ c: 100, xc: 90, l: 50, xl: 40, x: 10, ix: 9, v: 5, iv: 4, i: 1 })
/** Higher numbers are written as digits. */
const LETTERS_MAX = 399
const LEVELS = 9
const LEVEL_TEXT_MAX = 255
/** Styles can be based on each other in a circle. */
const STYLES_MAX = 20
const CHECK_MARK = /[\u2610-\u2612\u2713-\u2718]/

/**
 * Levels are stored at their own index, so the array can have holes.
 */
function levelsOf(parent: XmlElement | undefined): Level[] {
  const levels: Level[] = []
  for (const level of elementsOf(parent, 'lvl')) {
    const text = valueAt(level, 'lvlText') ?? ''
    const at = Number(attribute(level, 'ilvl') ?? 0)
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

function numberText(number: number, format: string): string {
  const alphabet = ALPHABETS[format]
  if (format === 'none' || format === 'bullet') return ''
  if (format === 'decimalZero') return String(number).padStart(2, '0')
  if (number < 1 || number > LETTERS_MAX) return String(number)
  if (alphabet)
    return alphabet.charAt((number - 1) % alphabet.length).repeat(Math.ceil(number / alphabet.length))
  if (!format.endsWith('Roman')) return String(number)
  let rest = number
  const roman = ROMAN.map(([letters, value]) => {
    const times = Math.floor(rest / value)
    rest -= times * value
    return letters.repeat(times)
  }).join('')
  return format === 'upperRoman' ? roman.toUpperCase() : roman
}

/**
 * Returns a function that begins to count the lists of a part. What it returns gives the number of each paragraph, in
 * the order of the text, and is empty for a paragraph without one.
 */
export function readListNumbers(styles: XmlElement | undefined, numbering: XmlElement | undefined) {
  const stylesById = byId(elementsOf(styles, 'style'), 'styleId')
  const defaultStyle = elementsOf(styles, 'style').find(
    (style) =>
      attribute(style, 'type') === 'paragraph' && /^(?:1|true|on)$/.test(attribute(style, 'default') ?? ''),
  )
  const numsById = byId(elementsOf(numbering, 'num'), 'numId')
  const formatsById = byId(elementsOf(numbering, 'abstractNum'), 'abstractNumId')
  const lists = new Map<string, List>()

  function listOf(numId: string): List {
    const known = lists.get(numId)
    if (known) return known
    const num = numsById.get(numId)
    const id = valueAt(num, 'abstractNumId')
    let format = formatsById.get(id)
    const link = valueAt(format, 'numStyleLink')
    // Such a format only names a style, whose own list leads to the levels. `id` stays that of the
    // first format, so the counts are shared under it.
    if (link) {
      const linked = numsById.get(valueAt(stylesById.get(link), 'pPr', 'numPr', 'numId'))
      format = formatsById.get(valueAt(linked, 'abstractNumId'))
    }
    const list: List = { id, levels: levelsOf(format), starts: new Map() }
    for (const override of elementsOf(num, 'lvlOverride')) {
      const start = valueAt(override, 'startOverride')
      if (start) list.starts.set(Number(attribute(override, 'ilvl')), Number(start))
      // Copies only the levels that the override defines. The array was built for this list alone,
      // so others of the same format keep theirs.
      Object.assign(list.levels, levelsOf(override))
    }
    lists.set(numId, list)
    return list
  }

  /** The list of a paragraph and its level there, which its style may name. */
  function placeOf(paragraph: XmlElement): { numId: string; at: number } | undefined {
    const properties = inside(paragraph, 'pPr')
    const own = inside(properties, 'numPr')
    const inherited: XmlElement[] = []
    let style = stylesById.get(valueAt(properties, 'pStyle')) ?? defaultStyle
    for (; style && inherited.length < STYLES_MAX; style = stylesById.get(valueAt(style, 'basedOn')))
      inherited.push(style)
    const firstOf = (find: (style: XmlElement) => string | number | undefined) =>
      inherited.map(find).find((value) => value !== undefined)
    const numId = valueAt(own, 'numId') ?? firstOf((style) => valueAt(style, 'pPr', 'numPr', 'numId'))
    // A paragraph's own "0" wins over its styles and takes it out of their list.
    if (!numId || numId === '0') return undefined
    const { levels } = listOf(String(numId))
    const at =
      valueAt(own, 'ilvl') ??
      firstOf((style) => {
        // A level that names the style goes before the level that the style itself gives.
        const level = levels.findIndex((level) => level?.style === attribute(style, 'styleId'))
        return level < 0 ? valueAt(style, 'pPr', 'numPr', 'ilvl') : level
      })
    return { numId: String(numId), at: Number(at ?? 0) }
  }

  return () => {
    const counts = new Map<string | undefined, (number | undefined)[]>()
    const begun = new Set<string>()

    return (paragraph: XmlElement): string => {
      const place = placeOf(paragraph)
      if (!place) return ''
      const { numId, at } = place
      const { id, levels, starts } = listOf(numId)
      const level = levels[at]
      if (!level) return ''
      const numbers = counts.get(id) ?? []
      counts.set(id, numbers)
      // Gives the list's own start once per level, and nothing after that.
      const ownStart = (at: number) => {
        const isFirst = !begun.has(`${numId} ${at}`)
        begun.add(`${numId} ${at}`)
        return isFirst ? starts.get(at) : undefined
      }
      // A paragraph also begins the higher levels that were skipped.
      for (let higher = 0; higher < at; higher++)
        numbers[higher] ??= ownStart(higher) ?? levels[higher]?.start
      const before = numbers[at]
      // An own start replaces a running count: after 3, a list that shares the counts but starts
      // at 1 gives 1, not 4.
      numbers[at] = ownStart(at) ?? (before === undefined ? level.start : before + 1)
      for (const deeper of numbers.keys())
        if (deeper > at && at < (levels[deeper]?.restart ?? deeper)) numbers[deeper] = undefined
      if (level.format === 'bullet') {
        // Depth shows as dashes, so index 1 gives "--". A blank bullet gives nothing.
        const dashes = level.text.trim() && '-'.repeat(at + 1)
        return CHECK_MARK.test(level.text) ? `${dashes} ${level.text}` : dashes
      }
      // With counts 2 and 3 in upper Roman and lower letters, "%1.%2)" becomes "II.c)". A level
      // without a count shows its start, and an undefined one shows nothing.
      return level.text.replace(/%([1-9])/g, (_, digit) => {
        const { start = 0, format = 'none' } = levels[digit - 1] ?? {}
        const isLegal = level.isLegal && format !== 'decimalZero'
        return numberText(numbers[digit - 1] ?? start, isLegal ? 'decimal' : format)
      })
    }
  }
}
