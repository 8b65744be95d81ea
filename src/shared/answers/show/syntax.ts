// Reads the statements of a show program. Names and components are resolved in parse-show.ts.

export type Expression =
  | { kind: 'literal'; value: string | number | boolean | null }
  | { kind: 'name'; name: string }
  | { kind: 'list'; items: Expression[] }
  | { kind: 'object'; members: [string, Expression][] }
  | { kind: 'call'; name: string; args: Expression[] }

export const MAX_DEPTH = 40

interface Token {
  kind: 'text' | 'number' | 'name' | 'sign'
  source: string
}

const TOKEN =
  /\s+|```\w*|(?:\/\/|#).*|\/\*[\s\S]*?(?:\*\/|$)|(?<text>"(?:\\.|[^"\\\n])*"|'(?:\\.|[^'\\\n])*')|(?<number>-?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?)|(?<name>[a-z_]\w*)|(?<sign>\S)/gi
const KINDS = ['text', 'number', 'name', 'sign'] as const
const KEYWORDS = new Map([
  ['true', true],
  ['false', false],
  ['null', null],
])
const ESCAPES: Record<string, string> = { n: '\n', t: '\t' }

const tokensOf = (program: string): Token[] =>
  [...program.matchAll(TOKEN)].flatMap(({ 0: source, groups }) => {
    const kind = KINDS.find((each) => groups![each])
    return kind ? { kind, source } : []
  })

const unquote = (source: string) =>
  source
    .slice(1, -1)
    .replace(/\\(?:u([\da-f]{4})|(.))/gi, (_, code: string | undefined, character: string) =>
      code ? String.fromCharCode(Number.parseInt(code, 16)) : (ESCAPES[character] ?? character),
    )

/** Reads the expression that the tokens begin with. Throws a SyntaxError when they do not form one. */
function expressionOf(tokens: Token[]): Expression {
  let at = 0

  function accept(sign: string): boolean {
    const found = tokens[at]?.source === sign
    if (found) at++
    return found
  }

  /** Models often leave out the last brackets of a long statement. */
  function until<Item>(closer: string, read: () => Item): Item[] {
    const items: Item[] = []
    while (at < tokens.length && !accept(closer)) {
      items.push(read())
      if (at < tokens.length && !accept(',') && tokens[at]!.source !== closer)
        throw new SyntaxError(`missing ${closer}`)
    }
    return items
  }

  function member(depth: number): [string, Expression] {
    const key = tokens[at++]
    if (!key || key.kind === 'sign' || !accept(':')) throw new SyntaxError('missing key')
    return [key.kind === 'text' ? unquote(key.source) : key.source, expression(depth)]
  }

  function expression(depth: number): Expression {
    if (depth > MAX_DEPTH) throw new SyntaxError('nested too deeply')
    const inner = () => expression(depth + 1)
    if (accept('[')) return { kind: 'list', items: until(']', inner) }
    if (accept('{')) return { kind: 'object', members: until('}', () => member(depth + 1)) }
    const { kind, source } = tokens[at++] ?? { kind: 'sign', source: 'end' }
    if (kind === 'sign') throw new SyntaxError(`unexpected ${source}`)
    if (kind === 'text') return { kind: 'literal', value: unquote(source) }
    if (kind === 'number') return { kind: 'literal', value: Number(source) }
    if (accept('(')) return { kind: 'call', name: source, args: until(')', inner) }
    const keyword = KEYWORDS.get(source)
    return keyword === undefined ? { kind: 'name', name: source } : { kind: 'literal', value: keyword }
  }

  return expression(0)
}

/** Returns the statements by name, in their order. A malformed statement is left out. */
export function statementsOf(program: string): Map<string, Expression> {
  const tokens = tokensOf(program)
  // "=" occurs nowhere else in the language, so a statement may span lines.
  const starts = tokens.flatMap(({ kind }, at) =>
    kind === 'name' && tokens[at + 1]?.source === '=' ? at : [],
  )
  const statements = new Map<string, Expression>()
  for (const [index, start] of starts.entries()) {
    try {
      statements.set(tokens[start]!.source, expressionOf(tokens.slice(start + 2, starts[index + 1])))
    } catch {
      // The other statements may still make a picture.
    }
  }
  return statements
}
