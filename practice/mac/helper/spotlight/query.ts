import type { IndexedFile } from './indexed-files.ts'

/** Tells whether a file fits. Tests of names and dates are cheap, and those of texts read the file. */
export type Test = (file: IndexedFile) => boolean | Promise<boolean>

const TOKEN = /\s*(\(|\)|&&|\|\||==|!=|>=|<=|<|>|\$time\.iso\([^)]*\)|"(?:[^"\\]|\\.)*"[cdw]*|kMDItem\w+)/y

function tokensOf(query: string): string[] {
  const token = new RegExp(TOKEN)
  const tokens: string[] = []
  while (token.lastIndex < query.trimEnd().length) {
    const found = token.exec(query)
    if (!found) throw new Error('Failed to create query.')
    tokens.push(found[1]!)
  }
  return tokens
}

const folded = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

/** "*" stands for any text. With the modifier "w", the text may begin at any word. */
function patternOf(literal: string): RegExp {
  const [, quoted = '', modifiers = ''] = /^"(.*)"([cdw]*)$/s.exec(literal) ?? []
  const source = folded(quoted.replace(/\\(.)/g, '$1'))
    .replace(/[.+?^${}()|[\]\\]/g, '\\$&')
    .replaceAll('*', '.*')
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
      return ({ types }) => fits(types[0]!)
    case 'kMDItemContentTypeTree':
      return ({ types }) => types.some(fits)
    default:
      return () => false
  }
}

function comparison(attribute: string, operator: string, value: string): Test {
  if (value.startsWith('"')) {
    const test = textTest(attribute, patternOf(value))
    return operator === '!=' ? async (file) => !(await test(file)) : test
  }
  const wanted = Date.parse(value.slice('$time.iso('.length, -1))
  if (Number.isNaN(wanted)) throw new Error('Failed to create query.')
  return ({ modified, added }) => {
    const time = (attribute === 'kMDItemDateAdded' ? added : modified).getTime()
    return operator === '<' ? time < wanted : time >= wanted
  }
}

/** Reads a query of the system's index, in the part of its language that Jarn uses. Throws for a malformed one. */
export function spotlightTest(query: string): Test {
  const tokens = tokensOf(query)
  const take = () => tokens.shift() ?? ''

  function one(): Test {
    const token = take()
    if (token === '(') {
      const inner = any()
      if (take() !== ')') throw new Error('Failed to create query.')
      return inner
    }
    if (!token.startsWith('kMDItem')) throw new Error('Failed to create query.')
    return comparison(token, take(), take())
  }
  function joined(part: () => Test, operator: string, ends: boolean): Test {
    const tests = [part()]
    while (tokens[0] === operator) {
      take()
      tests.push(part())
    }
    if (tests.length === 1) return tests[0]!
    return async (file) => {
      for (const test of tests) if ((await test(file)) === ends) return ends
      return !ends
    }
  }
  const all = () => joined(one, '&&', false)
  const any = (): Test => joined(all, '||', true)

  const test = any()
  if (tokens.length > 0) throw new Error('Failed to create query.')
  return test
}
