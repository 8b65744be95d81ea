import type { z } from 'zod'
import { type ComponentName, type ElementNode, isElement, SHOW_COMPONENTS } from './components.ts'
import { type Expression, MAX_DEPTH, statementsOf } from './syntax.ts'

const MAX_PROGRAM_CHARS = 20_000
// Counted for each use of a name, because a few statements that repeat each other can expand exponentially.
const MAX_VALUES = 5000
const MAX_ELEMENTS = 300
const MAX_TEXT_CHARS = 20_000

function elementOf(typeName: string, args: unknown[]): ElementNode | undefined {
  if (!Object.hasOwn(SHOW_COMPONENTS, typeName)) return undefined
  const schemas = Object.entries<z.ZodType>(SHOW_COMPONENTS[typeName as ComponentName].props.shape)
  const props: Record<string, unknown> = {}
  for (const [index, [name, schema]] of schemas.entries()) {
    const { data } = schema.safeParse(args[index])
    if (data !== undefined) props[name] = data
    else if (schema.def.type !== 'optional') return undefined
  }
  return { type: 'element', typeName, props } as ElementNode
}

/** Returns the value of the program's entry statement. Throws a RangeError for a program beyond the bounds. */
function parseShow(program: string): unknown {
  if (program.length > MAX_PROGRAM_CHARS) throw new RangeError('The program is too long.')
  const statements = statementsOf(program)
  const resolving = new Set<string>()
  let values = 0
  let elements = 0
  let textChars = 0

  function valueOfName(name: string, depth: number): unknown {
    const statement = statements.get(name)
    if (!statement || resolving.has(name)) return undefined
    resolving.add(name)
    const value = evaluate(statement, depth)
    resolving.delete(name)
    return value
  }

  function evaluate(expression: Expression, depth: number): unknown {
    if (expression.kind === 'call') elements++
    if (expression.kind === 'literal' && typeof expression.value === 'string')
      textChars += expression.value.length
    if (++values > MAX_VALUES || elements > MAX_ELEMENTS || textChars > MAX_TEXT_CHARS || depth > MAX_DEPTH)
      throw new RangeError('The program is too large.')
    const inner = (part: Expression) => evaluate(part, depth + 1)
    switch (expression.kind) {
      case 'literal':
        return expression.value
      case 'name':
        return valueOfName(expression.name, depth + 1)
      case 'list':
        return expression.items.map(inner).filter((item) => item !== undefined)
      case 'object':
        // With a `type`, a literal could pose as an element whose props were never checked.
        return Object.fromEntries(
          expression.members.filter(([key]) => key !== 'type').map(([key, value]) => [key, inner(value)]),
        )
      case 'call':
        return elementOf(expression.name, expression.args.map(inner))
    }
  }

  const firstStack = [...statements].find(([, value]) => value.kind === 'call' && value.name === 'Stack')
  return valueOfName(statements.has('root') ? 'root' : (firstStack?.[0] ?? ''), 0)
}

/** The root element of a program; undefined when it has none. Never throws. */
export function showTree(program: string): ElementNode | undefined {
  try {
    const root = parseShow(program)
    return isElement(root) ? root : undefined
  } catch {
    return undefined
  }
}
