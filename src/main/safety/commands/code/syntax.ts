/** Reads the trees of JavaScript and Python code. Both languages use the same terms. */
import type { parser } from '@lezer/javascript'

export type Node = ReturnType<typeof parser.parse>['topNode']

/** Leads to a part of a value: the name of a property, the position of an entry, or one of the three below. */
export type Step = string | number
/** What a loop over the value gives. */
export const EACH = '*'
/** An entry whose position or name is known only at run time. */
export const SOME = '?'
/** A key of a map. */
export const KEY = '#'

/** Whether a step names a property. */
export const isField = (step: Step | undefined): step is string =>
  typeof step === 'string' && ![EACH, SOME, KEY].includes(step)

/** Whether a step leads to what was put at a place. A loop over a map of Python gives its keys. */
export const leadsTo = (step: Step, place: Step) =>
  place === KEY || step === KEY
    ? place === step || step === EACH
    : step === place || [step, place].some((each) => each === EACH || each === SOME)

/** An entry of a list, a property of an object or an argument of a call. */
export interface Part {
  node: Node
  key?: string
  /** The expression of the key in a map of Python. */
  keyNode?: Node
  isSpread: boolean
}

export type Syntax = ReturnType<typeof createSyntax>

const FUNCTION =
  /^(?:Function(?:Declaration|Expression|Definition)|ArrowFunction|MethodDeclaration|LambdaExpression)$/
const CLASS = /^Class(?:Declaration|Expression|Definition)$/
const NAME = /^(?:VariableName|VariableDefinition|PropertyDefinition)$/
const GETS_ENTRY = /^(?:get|setdefault)$/

export const isFunction = (node: Node): boolean =>
  FUNCTION.test(node.name) || (node.name === 'Property' && !!node.getChild('ParamList'))
export const isClass = ({ name }: Node): boolean => CLASS.test(name)
export const isName = ({ name }: Node): boolean => NAME.test(name)
export const isSpread = (node: Node | undefined) => /^(?:Spread|\*\*?)$/.test(node?.name ?? '')

/** `[p for p in files]`, also as the only argument of a call. */
export const isComprehension = (node: Node) =>
  node.name.includes('Comprehension') || (node.name === 'ArgList' && !!node.getChild('for'))

export const keyOf = ({ name, from, to }: Node) => `${name} ${from} ${to}`

/** What a call or "new" names. */
export const calleeOf = ({ name, firstChild }: Node): Node =>
  name === 'NewExpression' ? (firstChild!.nextSibling ?? firstChild!) : firstChild!

export function childrenOf(node: Node | null): Node[] {
  const children: Node[] = []
  for (let child = node?.firstChild; child; child = child.nextSibling) children.push(child)
  return children
}

export const inBrackets = (node: Node | null) =>
  childrenOf(node).filter(({ name }) => !/^[[\](){}]$/.test(name))

/** The nodes between the separators. */
export function splitAt(nodes: readonly Node[], separator: string): Node[][] {
  const groups: Node[][] = [[]]
  for (const node of nodes)
    if (node.name === separator) groups.push([])
    else groups.at(-1)!.push(node)
  return groups
}

export function ancestorOf(node: Node, isOne: (node: Node) => boolean): Node | null {
  let above = node.parent
  while (above && !isOne(above)) above = above.parent
  return above
}

/** Computes a result once for each node. */
export function oncePerNode<T>(compute: (node: Node) => T): (node: Node) => T {
  const known = new Map<string, T>()
  return (node) => {
    const key = keyOf(node)
    if (!known.has(key)) known.set(key, compute(node))
    return known.get(key)!
  }
}

/** The branches of `a ? b : c` and of `b if a else c`. */
export function branchesOf(conditional: Node): Node[] {
  const parts = childrenOf(conditional).filter(({ name }) => !/^(?:LogicOp|if|else)$/.test(name))
  return conditional.getChild('if') ? [parts[0]!, parts[2]!] : parts.slice(1)
}

/** The expressions that a function returns or yields. */
function returnsOf(of: Node): readonly Node[] {
  const body = of.lastChild
  if (!body || !/^(?:Block|Body)$/.test(body.name)) return body ? [body] : []
  const returned: Node[] = []
  const ahead = childrenOf(body)
  while (ahead.length > 0) {
    const node = ahead.pop()!
    if (isFunction(node)) continue
    const children = childrenOf(node)
    ahead.push(...children)
    if (/^(?:Return|Yield)/.test(node.name))
      returned.push(...children.filter(({ name }) => !/^(?:return|yield|from|;|\*|,)$/.test(name)))
  }
  return returned
}

export function createSyntax(text: string) {
  const textOf = ({ from, to }: Node) => text.slice(from, to)
  const literalOf = (node: Node | null | undefined) =>
    node ? textOf(node).replace(/^#|^["'`]|["'`]$/g, '') : ''

  /** The step from a value to its member; undefined for a slice, which is of the same kind as the whole. */
  function stepOf(member: Node): Step | undefined {
    const property = member.getChild('PropertyName') ?? member.getChild('PrivatePropertyName')
    if (property) return literalOf(property)
    const index = inBrackets(member.getChild('Subscript') ?? member).at(-1)
    if (!index || index.name === 'Slice') return undefined
    if (index.name === 'String') return literalOf(index)
    return /^-?\d+$/.test(textOf(index)) ? Number(textOf(index)) : SOME
  }

  function partOf(group: readonly Node[]): Part {
    const [first] = group
    if (first!.name === 'Property' && isFunction(first!))
      return { node: first!, key: literalOf(first!.getChild('PropertyDefinition')), isSpread: false }
    const nodes = first!.name === 'Property' ? inBrackets(first!) : group
    const node = nodes.at(-1)!
    if (isSpread(nodes[0])) return { node, isSpread: true }
    const at = nodes.findIndex(({ name }) => /^(?::|AssignOp)$/.test(name))
    // "{ a }" stands for "{ a: a }".
    const named = at > 0 ? nodes[0] : first!.name === 'Property' ? node : undefined
    const key = named && /^(?:String|Property|Variable)/.test(named.name) ? literalOf(named) : undefined
    const isOfMap = first!.name !== 'Property' && nodes[at]?.name === ':'
    return {
      node,
      isSpread: false,
      ...(key !== undefined && { key }),
      ...(isOfMap && { keyNode: nodes[0]! }),
    }
  }

  const partsOf = oncePerNode((list): readonly Part[] =>
    isComprehension(list)
      ? [{ node: list, isSpread: false }]
      : splitAt(inBrackets(list), ',')
          .filter((group) => group.length > 0)
          .map(partOf),
  )

  /** The variable or "this" that an expression leads into, and the way from there. */
  function placeIn(node: Node): { base: Node; path: readonly Step[] } | undefined {
    if (isName(node) || node.name === 'this') return { base: node, path: [] }
    const owner = node.firstChild
    if (node.name === 'CallExpression' && owner!.name === 'MemberExpression') {
      const found = GETS_ENTRY.test(`${stepOf(owner!)}`) ? placeIn(owner!.firstChild!) : undefined
      return found && { ...found, path: [...found.path, SOME] }
    }
    if (node.name === 'ParenthesizedExpression') return placeIn(inBrackets(node)[0] ?? owner!)
    const found = /^(?:Member|Postfix)Expression$/.test(node.name) ? placeIn(owner!) : undefined
    return found && node.name === 'MemberExpression'
      ? { ...found, path: [...found.path, stepOf(node) ?? EACH] }
      : found
  }

  return {
    textOf,
    literalOf,
    stepOf,
    /** The entries of a list, the properties of an object, or the arguments of a call. */
    partsOf,
    argumentsOf: (call: Node): readonly Part[] => {
      const list = call.getChild('ArgList')
      return list ? partsOf(list) : []
    },
    placeIn,
    returnsOf: oncePerNode(returnsOf),
  }
}
