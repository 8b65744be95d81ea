/*
 * Evaluates a token list by recursive descent and builds the value and its shown text together in
 * each ArithNode. Control runs from parseExpr down through terms, powers, the sign and the postfix
 * powers to parsePrimary, which returns to parseExpr for a bracket. One cursor is shared by all
 * these levels and only moves forward. A null from a lower level is passed up, so a failure
 * anywhere fails the whole expression.
 */
import { arithNumberText } from './numerals.ts'
import type { ArithOperator, ArithToken } from './tokens.ts'

export interface ArithNode {
  value: number
  /** The expression as it is shown. */
  text: string
  /** Set only on a bare number or a bare named constant. */
  atom?: 'num' | 'const'
}

interface Cursor {
  tokens: readonly ArithToken[]
  next: number
}

type Parse = (cursor: Cursor) => ArithNode | null

function take(cursor: Cursor, kind: ArithToken['t']): boolean {
  if (cursor.tokens[cursor.next]?.t !== kind) return false
  cursor.next++
  return true
}

function takeOperator(cursor: Cursor, ...wanted: ArithOperator[]): ArithOperator | undefined {
  const token = cursor.tokens[cursor.next]
  if (token?.t !== 'op' || !wanted.includes(token.v)) return undefined
  cursor.next++
  return token.v
}

/** Returns 0 for what only rounding leaves of a sum such as 0.1 + 0.2 - 0.3. */
function sum(left: number, right: number): number {
  // For 0.1 + 0.2 - 0.3 the left side is 0.30000000000000004 and the difference about 5.6e-17,
  // below the limit of about 2.7e-16, so it becomes 0. An integer on the left is exempt and keeps
  // its tiny difference.
  const isResidue = !Number.isInteger(left) && Math.abs(left + right) < 4 * Number.EPSILON * Math.abs(left)
  return isResidue ? 0 : left + right
}

/** The minus binds tighter than the power here, so "-2^2" must be shown as "(-2)^2". */
const asBase = ({ text }: ArithNode) => (/^-|[²³]$/.test(text) ? `(${text})` : text)

function combine(left: ArithNode, operator: ArithOperator, right: ArithNode): ArithNode | null {
  const joined = (sign: string, value: number) => ({ value, text: left.text + sign + right.text })
  switch (operator) {
    case '+':
      return joined(' + ', sum(left.value, right.value))
    case '-':
      return joined(' - ', sum(left.value, -right.value))
    case '*':
      // A bare number before a bare constant is shown joined, as in "2π". Compound nodes carry no
      // atom, so they get the sign.
      return joined(left.atom === 'num' && right.atom === 'const' ? '' : ' × ', left.value * right.value)
    case '/':
      // The null ends the loop in leftToRight and with it the whole parse.
      return right.value === 0 ? null : joined(' ÷ ', left.value / right.value)
    case '%of':
      return joined('% of ', (left.value / 100) * right.value)
    case '^':
      return { value: left.value ** right.value, text: `${asBase(left)}^${right.text}` }
  }
}

function leftToRight(cursor: Cursor, operand: Parse, operators: ArithOperator[]): ArithNode | null {
  let left = operand(cursor)
  while (left) {
    const operator = takeOperator(cursor, ...operators)
    if (!operator) break
    const right = operand(cursor)
    // The result becomes the next left side, so 8 - 3 - 2 is (8 - 3) - 2 = 3.
    left = right && combine(left, operator, right)
  }
  return left
}

const parseExpr: Parse = (cursor) => leftToRight(cursor, parseTerm, ['+', '-'])
const parseTerm: Parse = (cursor) => leftToRight(cursor, parsePower, ['*', '/', '%of'])

const parsePower: Parse = (cursor) => {
  const base = parseUnary(cursor)
  if (!base || !takeOperator(cursor, '^')) return base
  // Recursion makes powers group from the right: 2^3^2 is 2^9 = 512.
  const exponent = parsePower(cursor)
  return exponent && combine(base, '^', exponent)
}

const parseUnary: Parse = (cursor) => {
  const negated = takeOperator(cursor, '-')
  // Postfix powers are read before the sign is applied, so "-3 squared" is -9, while "-3^2" is 9
  // because parsePower takes the signed base.
  const operand = parsePostfix(cursor)
  return operand && negated ? { value: -operand.value, text: `-${operand.text}` } : operand
}

const parsePostfix: Parse = (cursor) => {
  let node = parsePrimary(cursor)
  while (node) {
    if (take(cursor, 'pow2')) node = { value: node.value ** 2, text: `${asBase(node)}²` }
    else if (take(cursor, 'pow3')) node = { value: node.value ** 3, text: `${asBase(node)}³` }
    else break
  }
  return node
}

const parsePrimary: Parse = (cursor) => {
  // The cursor moves even past the end, which leaves next greater than the length and makes
  // parseArithmetic return null.
  const token = cursor.tokens[cursor.next++]
  if (token?.t === 'num')
    return { value: token.v, text: token.sym ?? arithNumberText(token.v), atom: token.sym ? 'const' : 'num' }
  if (token?.t === 'lp') {
    const inner = parseExpr(cursor)
    return inner && take(cursor, 'rp') ? { value: inner.value, text: `(${inner.text})` } : null
  }
  // The root takes one signed operand with its postfix powers, so "√16 + 9" is 4 + 9 = 13.
  const operand = token?.t === 'sqrt' ? parseUnary(cursor) : null
  return operand && operand.value >= 0 ? { value: Math.sqrt(operand.value), text: `√${operand.text}` } : null
}

/** Evaluates the tokens. Returns null unless all of them form one expression with a defined value. */
export function parseArithmetic(tokens: readonly ArithToken[]): ArithNode | null {
  const cursor = { tokens, next: 0 }
  const node = parseExpr(cursor)
  return cursor.next === tokens.length ? node : null
}
