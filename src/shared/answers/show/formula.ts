// A closed arithmetic language. A formula can reach only its variables and the tables in functions.ts.
import { CONSTS, FUNCS } from './functions.ts'

/** Enough for the sum of a hundred amounts. It also bounds the depth of the parser's recursion. */
const MAX_FORMULA_CHARS = 1500
const NUMBER = /^(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?/i
const NAME = /^[a-z_]\w*/i

/** Between two computed amounts that are equal, this much of the larger one may be left. */
const ROUNDING = 1e-14

function add(a: number, b: number): number {
  const sum = a + b
  return Math.abs(sum) < ROUNDING * Math.abs(a) ? 0 : sum
}

const OPERATIONS = {
  '+': add,
  '-': (a: number, b: number) => add(a, -b),
  '*': (a: number, b: number) => a * b,
  '/': (a: number, b: number) => a / b,
  '%': (a: number, b: number) => a % b,
  '^': (a: number, b: number) => a ** b,
}
type Operator = keyof typeof OPERATIONS

type Formula =
  | { kind: 'number'; value: number }
  | { kind: 'variable'; name: string }
  | { kind: 'negation'; operand: Formula }
  | { kind: 'call'; name: string; args: Formula[] }
  | { kind: 'operation'; operator: Operator; left: Formula; right: Formula }

type Variables = Record<string, number>

class ExprError extends Error {}

/**
 * A call of a function that takes several numbers. Blanks after some of its commas show that the others group digits, as
 * in "max(1,200, 900)".
 */
const CALL_WITH_COMMA = /\b(?:min|max|hypot|pow|log|round|choose)\s*\((?![^()]*,\s)[^()]*,/i
const GROUPED_NUMBER = /(?<![\d.,])\d{1,3}(?:,\d{3})+(?!\d|,\d)/g
const PERCENTAGE = /(\d+(?:\.\d+)?) ?%(?= *(?:$|[)*/+^]|- ))/g
/** "100 + 10%" may mean 110 or 100.1; "1 + 10%" is 1.1 in both readings. */
const UNCLEAR_PERCENTAGE = /(?:\)|(?<![\w.])(?!1 *[-+])[\w.]+) *[-+] *\d+(?:\.\d+)? ?%(?= *(?:$|[)+]|- ))/

/** Rewrites signs and amounts that are usual in prose, such as "15% × $1,200" or "πr²". */
function inFormulaSigns(text: string): string {
  const plain = text.replace(/[$€£¥]/g, '').replaceAll('−', '-')
  const amounts = CALL_WITH_COMMA.test(plain)
    ? plain
    : plain.replace(GROUPED_NUMBER, (number) => number.replaceAll(',', ''))
  if (UNCLEAR_PERCENTAGE.test(amounts)) throw new ExprError('unclear percentage')
  return amounts
    .replace(/[×·]/g, '*')
    .replace(PERCENTAGE, '($1/100)')
    .replace(/\*\*/g, '^')
    .replaceAll('÷', '/')
    .replaceAll('π', ' pi ')
    .replace(/√ *([\d.]+|[a-z_]\w*)(?![\w.]| *\()/gi, ' sqrt($1)')
    .replaceAll('√', ' sqrt')
    .replaceAll('²', '^2')
    .replaceAll('³', '^3')
    .trim()
}

/** Throws an ExprError for a malformed formula. */
export function parseExpr(text: string): Formula {
  if (!text.trim() || text.length > MAX_FORMULA_CHARS) throw new ExprError('empty or too long')
  let rest = inFormulaSigns(text)

  function take(pattern: RegExp): string | undefined {
    const token = pattern.exec(rest)?.[0]
    if (token) rest = rest.slice(token.length).trimStart()
    return token
  }
  const unexpected = () => new ExprError(`unexpected "${rest[0] ?? 'end'}"`)

  function leftToRight(nextOperator: () => string | undefined, operand: () => Formula): Formula {
    let left = operand()
    for (let operator = nextOperator(); operator; operator = nextOperator())
      left = { kind: 'operation', operator: operator as Operator, left, right: operand() }
    return left
  }
  const impliedProduct = () => (/^[(a-z_]/i.test(rest) ? '*' : undefined)
  const product = () => leftToRight(() => take(/^[*/%]/) ?? impliedProduct(), signed)
  const sum = () => leftToRight(() => take(/^[+-]/), product)

  function signed(): Formula {
    if (take(/^-/)) return { kind: 'negation', operand: signed() }
    if (take(/^\+/)) return signed()
    const left = atom()
    return take(/^\^/) ? { kind: 'operation', operator: '^', left, right: signed() } : left
  }

  function callArguments(): Formula[] {
    if (take(/^\)/)) return []
    const args = [sum()]
    while (take(/^,/)) args.push(sum())
    if (!take(/^\)/)) throw new ExprError('missing ) after arguments')
    return args
  }

  function atom(): Formula {
    if (take(/^\(/)) {
      const inner = sum()
      if (!take(/^\)/)) throw new ExprError('missing )')
      return inner
    }
    const number = take(NUMBER)
    if (number) return { kind: 'number', value: Number(number) }
    const name = take(NAME)
    if (!name) throw unexpected()
    return FUNCS.has(name.toLowerCase()) && take(/^\(/)
      ? { kind: 'call', name: name.toLowerCase(), args: callArguments() }
      : { kind: 'variable', name }
  }

  const formula = sum()
  if (rest) throw unexpected()
  return formula
}

/** Throws an ExprError for a name that is neither a variable nor a constant. */
export function run(formula: Formula, variables: Variables = {}): number {
  const inner = (part: Formula) => run(part, variables)
  switch (formula.kind) {
    case 'number':
      return formula.value
    case 'negation':
      return -inner(formula.operand)
    case 'call':
      return FUNCS.get(formula.name)!(...formula.args.map(inner))
    case 'operation':
      return OPERATIONS[formula.operator](inner(formula.left), inner(formula.right))
    case 'variable': {
      const { name } = formula
      const value = Object.hasOwn(variables, name) ? variables[name] : CONSTS.get(name.toLowerCase())
      if (value === undefined) throw new ExprError(`unknown name "${name}"`)
      return value
    }
  }
}

/** Parses a formula once, for any number of values of its variable. A malformed one returns NaN for all. */
export function functionOf(text: string, variable: string): (x: number) => number {
  try {
    const formula = parseExpr(text)
    // An unknown name throws whatever the variable's value, so one trial finds it.
    run(formula, { [variable]: 1 })
    return (x) => run(formula, { [variable]: x })
  } catch {
    return () => Number.NaN
  }
}

/** The value of a formula without variables; NaN when it has none. */
export function evalExpr(text: string): number {
  try {
    return run(parseExpr(text))
  } catch {
    return Number.NaN
  }
}
