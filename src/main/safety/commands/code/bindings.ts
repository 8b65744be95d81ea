/** Finds where the names of JavaScript and Python code get their values. The trees of both languages use the same terms. */
import type { parser } from '@lezer/javascript'

export type Node = ReturnType<typeof parser.parse>['topNode']

export type Binding =
  /** What a module exports, such as "os.path.join", or the module itself. */
  | { from: 'module'; name: string }
  | { from: 'value'; node: Node }
  /** A member of the value, as in `const { join } = require('path')`. */
  | { from: 'member'; node: Node; name: string }
  /** An entry of the value, as in `for (const file of files)`. */
  | { from: 'entry'; node: Node }
  | { from: 'parameter'; of: Node; at: number }

const FUNCTION =
  /^(?:Function(?:Declaration|Expression|Definition)|ArrowFunction|MethodDeclaration|LambdaExpression)$/
const LOOP = /^ForStatement$|Comprehension/
const SETS_NAMES =
  /^(?:VariableDeclaration|AssignStatement|ForOfSpec|WithStatement)$|^ForStatement$|Comprehension/
const SCOPE = new RegExp(`^(?:Script|Block)$|${FUNCTION.source}`)
const IMPORTS = {
  javascript:
    /^import\s+(?:type\s+)?(?:(\w+)\s*,?\s*)?(?:\*\s*as\s+(\w+)|\{([^}]*)\})?\s*from\s*["'](?:node:)?([^"']+)/,
  python: /^(?:from\s+([\w.]+)\s+)?import\s+\(?([^)]*)/,
}

export const isFunction = ({ name }: Node): boolean => FUNCTION.test(name)

export const isSame = (a: Node, b: Node): boolean => a.name === b.name && a.from === b.from && a.to === b.to

/** What a call or "new" names. */
export const calleeOf = ({ name, firstChild }: Node): Node =>
  name === 'NewExpression' ? (firstChild!.nextSibling ?? firstChild!) : firstChild!

export function childrenOf(node: Node | null): Node[] {
  const children: Node[] = []
  for (let child = node?.firstChild; child; child = child.nextSibling) children.push(child)
  return children
}

/** "a, b as c" as the names a and b, under which the code knows them. */
const listed = (names: string): [name: string, known: string][] =>
  names.split(',').flatMap((each) => {
    const [, name, known = name] = /^\s*(?:type\s+)?([\w.]+)(?:\s+as\s+(\w+))?\s*$/.exec(each) ?? []
    return name ? [[name, known!]] : []
  })

export function findBindings(top: Node, textOf: (node: Node) => string) {
  const scopes = new Map<string, Map<string, Binding[]>>()
  const keyOf = ({ name, from, to }: Node) => `${name} ${from} ${to}`
  const inScope = (scope: Node, name: string) => scopes.get(keyOf(scope))?.get(name)
  const calls: Node[] = []
  const callsByName = new Map<string, Node[]>()
  const assigned: [target: Node, value: Node][] = []

  function bind(target: Node | string, binding: Binding, scope: Node): void {
    const name = typeof target === 'string' ? target : textOf(target)
    const names = scopes.get(keyOf(scope)) ?? new Map<string, Binding[]>()
    const known = names.get(name)
    if (known) known.push(binding)
    else names.set(name, [binding])
    scopes.set(keyOf(scope), names)
  }

  function scopeOf(node: Node): Node {
    let scope = node.parent
    while (scope && !SCOPE.test(scope.name)) scope = scope.parent
    return scope ?? top
  }

  function bindPattern(target: Node, node: Node): void {
    if (target.name === 'VariableDefinition') bind(target, { from: 'value', node }, scopeOf(target))
    for (const property of target.getChildren('PatternProperty')) {
      const known = property.getChild('VariableDefinition')
      const name = property.getChild('PropertyName') ?? known
      if (known && name) bind(known, { from: 'member', node, name: textOf(name) }, scopeOf(target))
    }
  }

  function bindImport(node: Node): void {
    const text = textOf(node)
    const scope = scopeOf(node)
    const add = (known: string, name: string) => bind(known, { from: 'module', name }, scope)
    if (node.name === 'ImportDeclaration') {
      const [, byDefault, whole, names = '', module = ''] = IMPORTS.javascript.exec(text) ?? []
      for (const known of [byDefault, whole]) if (known) add(known, module)
      for (const [name, known] of listed(names)) add(known, `${module}.${name}`)
      return
    }
    const [, module, names = ''] = IMPORTS.python.exec(text) ?? []
    // "import os.path" makes "os" known.
    for (const [name, known] of listed(names))
      if (module) add(known, `${module}.${name}`)
      else add(known.split('.')[0]!, known === name ? name.split('.')[0]! : name)
  }

  function bindFunction(node: Node): void {
    const name = node.getChild('VariableDefinition') ?? node.getChild('VariableName')
    if (name && node.name !== 'LambdaExpression' && node.name !== 'ArrowFunction')
      bind(name, { from: 'value', node }, scopeOf(node))
    let at = 0
    for (const child of childrenOf(node.getChild('ParamList'))) {
      const { prevSibling: before } = child
      if (child.name === ',') at++
      else if (/^(?:Equals|AssignOp)$/.test(before?.name ?? '')) {
        const named =
          before!.prevSibling!.name === 'TypeDef' ? before!.prevSibling!.prevSibling : before!.prevSibling
        if (named) bind(named, { from: 'value', node: child }, node)
      } else if (/^Variable(?:Definition|Name)$/.test(child.name))
        bind(child, { from: 'parameter', of: node, at }, node)
    }
  }

  function noteCall(call: Node): void {
    calls.push(call)
    const callee = calleeOf(call)
    if (callee.name !== 'VariableName') return
    const name = textOf(callee)
    const known = callsByName.get(name)
    if (known) known.push(call)
    else callsByName.set(name, [call])
  }

  function visit(node: Node): void {
    if (isFunction(node)) bindFunction(node)
    else if (/^Import(?:Declaration|Statement)$/.test(node.name)) bindImport(node)
    else if (/^(?:Call|New)Expression$/.test(node.name)) noteCall(node)
    else if (node.name === 'AssignmentExpression') assigned.push([node.firstChild!, node.lastChild!])
    for (const child of SETS_NAMES.test(node.name) ? childrenOf(node) : []) {
      const { name, prevSibling: before, nextSibling: next } = child
      if (!before || !next) continue
      if (name === 'Equals' && node.name === 'VariableDeclaration') {
        const target = before.name === 'TypeAnnotation' ? before.prevSibling! : before
        bindPattern(target, next)
      }
      if (name === 'AssignOp' && node.name === 'AssignStatement') {
        const target = before.name === 'TypeDef' ? before.prevSibling! : before
        const isOne = target.prevSibling?.name !== ',' && node.lastChild!.prevSibling?.name === 'AssignOp'
        if (isOne && target.name === 'VariableName')
          bind(target, { from: 'value', node: node.lastChild! }, scopeOf(node))
      }
      if (name === 'of' && before.name === 'VariableDefinition')
        bind(before, { from: 'entry', node: next }, node.parent!)
      // In "for folder, names, files in os.walk(top)", the first name is the folder's.
      if (name === 'in' && LOOP.test(node.name)) {
        let target = before
        while (target.prevSibling && target.prevSibling.name !== 'for') target = target.prevSibling
        bind(target, { from: 'entry', node: next }, node)
      }
      if (name === 'as' && node.name === 'WithStatement')
        bind(next, { from: 'value', node: before }, scopeOf(node))
    }
  }

  const cursor = top.cursor()
  do visit(cursor.node)
  while (cursor.next())

  /** The bindings of a name in the innermost scope that knows it. */
  function bindingsOf(used: Node): Binding[] {
    for (let scope = used.parent; scope; scope = scope.parent) {
      const found = inScope(scope, textOf(used))
      if (found) return found
    }
    return []
  }

  for (const [target, node] of assigned) {
    let scope = target.parent
    while (scope && !inScope(scope, textOf(target))) scope = scope.parent
    if (target.name === 'VariableName') bind(target, { from: 'value', node }, scope ?? top)
  }
  /** The calls of a function of the code. */
  const callsOf = (called: Node): Node[] =>
    [...callsByName].flatMap(([, [first, ...more]]) => {
      const isCalled = bindingsOf(calleeOf(first!)).some(
        (binding) => binding.from === 'value' && isSame(binding.node, called),
      )
      return isCalled ? [first!, ...more] : []
    })

  return { calls: calls as readonly Node[], callsOf, bindingsOf }
}
