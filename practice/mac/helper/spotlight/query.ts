/*
 * Turns a Spotlight query string into a test that can be run on one file at a time. The string is
 * first cut into tokens, which nested functions then consume from the front of one shared array,
 * so the order of their calls is the grammar. Each comparison becomes a condition, and groups
 * joined with && or || become larger conditions. Parsing happens once and throws on malformed
 * input, while facts and text are fetched only when the finished test runs.
 */
import type { IndexedFile } from './indexed-files.ts'

export type Test = (file: IndexedFile) => boolean | Promise<boolean>

interface Condition {
  fits: Test
  /** It reads the file, so the other conditions are tried first. */
  readsText: boolean
}

/**
 * Longer operators stand before their beginnings, so ">=" is not read as ">" followed by a stray
 * "=". The sticky flag makes each match start exactly where the last one ended, so unknown text
 * cannot be skipped.
 */
const TOKEN =
  /\s*(\(|\)|&&|\|\||==|!=|>=|<=|<|>|\$time\.iso\([^)]*\)|"(?:[^"\\]|\\.)*"[cdw]*|\d+|kMDItem\w+)/y

function tokensOf(query: string): string[] {
  // The copy has its own lastIndex, which starts at 0. Sharing TOKEN would carry a position from
  // one query into the next.
  const token = new RegExp(TOKEN)
  const tokens: string[] = []
  // Trailing spaces are left out of the length, because no token follows them and the match would
  // fail.
  while (token.lastIndex < query.trimEnd().length) {
    const found = token.exec(query)
    if (!found) throw new Error('Failed to create query.')
    tokens.push(found[1]!)
  }
  return tokens
}

/** How macOS names a screenshot, in some of its languages. Pictures from phones have other names. */
const SCREENSHOT = /^(?:Screenshot|Bildschirmfoto|Capture d[’']écran|スクリーンショット) \d{4}-\d\d-\d\d /

/**
 * Splitting accents off before removing them makes "Café" and "cafe" equal. This happens whether
 * or not the literal carries the modifiers "c" and "d".
 */
const folded = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

/** "*" stands for any text. With the modifier "w", the text may begin at any word. */
function patternOf(literal: string): RegExp {
  const [, quoted = '', modifiers = ''] = /^"(.*)"([cdw]*)$/s.exec(literal) ?? []
  const source = folded(quoted.replace(/\\(.)/g, '$1'))
    .replace(/[.+?^${}()|[\]\\]/g, '\\$&')
    .replaceAll('*', '.*')
  // Without "w" the whole text must match. With it, "rep*"w finds "my report" but not "prep", as a
  // letter or digit may not stand just before the match.
  return new RegExp(modifiers.includes('w') ? `(?:^|[^\\p{L}\\p{N}])${source}` : `^${source}$`, 'su')
}

function textTest(attribute: string, pattern: RegExp): Test {
  const fits = (text: string) => pattern.test(folded(text))
  switch (attribute) {
    case 'kMDItemFSName':
      return ({ name }) => fits(name)
    case 'kMDItemTextContent':
      return async ({ text }) => fits(await text())
    case 'kMDItemContentType':
      // The first type is taken as the file's own, so the list must not be empty.
      return ({ types }) => fits(types[0]!)
    case 'kMDItemContentTypeTree':
      return ({ types }) => types.some(fits)
    default:
      return () => false
  }
}

function comparison(attribute: string, operator: string, value: string): Condition {
  const readsText = attribute === 'kMDItemTextContent'
  if (value.startsWith('"')) {
    const test = textTest(attribute, patternOf(value))
    return { readsText, fits: operator === '!=' ? async (file) => !(await test(file)) : test }
  }
  if (attribute === 'kMDItemIsScreenCapture')
    return { readsText, fits: ({ name }) => SCREENSHOT.test(name.normalize('NFC')) === (value === '1') }
  // A number or a missing value leaves nothing that parses as a date, so it ends in the error
  // below.
  const wanted = Date.parse(value.slice('$time.iso('.length, -1))
  if (Number.isNaN(wanted)) throw new Error('Failed to create query.')
  return {
    readsText,
    async fits({ facts }) {
      const { added, modified } = await facts()
      const time = (attribute === 'kMDItemDateAdded' ? added : modified).getTime()
      return operator === '<' ? time < wanted : time >= wanted
    },
  }
}

/** Reads a query of the system's index, in the part of its language that Jarn uses. Throws for a malformed one. */
export function spotlightTest(query: string): Test {
  const tokens = tokensOf(query)
  // At the end of the tokens this gives an empty string, which fails the checks of whoever asked
  // for more.
  const take = () => tokens.shift() ?? ''

  function one(): Condition {
    const token = take()
    if (token === '(') {
      const inner = any()
      if (take() !== ')') throw new Error('Failed to create query.')
      return inner
    }
    if (!token.startsWith('kMDItem')) throw new Error('Failed to create query.')
    // Arguments are evaluated from left to right, so the operator is taken before the value.
    return comparison(token, take(), take())
  }
  // The result that settles the group early is passed as "ends": false for &&, true for ||.
  function joined(part: () => Condition, operator: string, ends: boolean): Condition {
    const parts = [part()]
    while (tokens[0] === operator) {
      take()
      parts.push(part())
    }
    if (parts.length === 1) return parts[0]!
    // The sort is stable, so conditions of equal cost keep the order of the query.
    const cheapFirst = parts.toSorted((one, other) => Number(one.readsText) - Number(other.readsText))
    return {
      readsText: parts.some(({ readsText }) => readsText),
      async fits(file) {
        for (const { fits } of cheapFirst) if ((await fits(file)) === ends) return ends
        return !ends
      },
    }
  }
  // "&&" binds tighter: a || b && c is read as a || (b && c).
  const all = () => joined(one, '&&', false)
  const any = (): Condition => joined(all, '||', true)

  const whole = any()
  // A leftover token, such as an unmatched ")", makes the query malformed.
  if (tokens.length > 0) throw new Error('Failed to create query.')
  return whole.fits
}
