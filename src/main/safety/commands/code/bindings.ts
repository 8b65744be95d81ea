/*
 * Walks the syntax tree of JavaScript or Python code once and records which expressions,
 * parameters or modules may give each name its value. `visit` picks a binder by the kind of node,
 * and the binders take targets apart with `bindTarget` and `bindList` until `bind` files each name
 * under its scope. What changes the inside of an object goes to `puts` instead. Assignment
 * expressions of JavaScript wait until the walk is over, because the scope of their target can be
 * told only when all declarations are known.
 */
import {
  ancestorOf,
  calleeOf,
  childrenOf,
  EACH,
  inBrackets,
  isClass,
  isFunction,
  isName,
  isSpread,
  KEY,
  keyOf,
  type Node,
  oncePerNode,
  SOME,
  type Step,
  type Syntax,
  splitAt,
} from './syntax.ts'

/** A part of what an expression gives. */
interface Value {
  node: Node
  /**
   * Leads from the node's value to the part, outermost step first: `const { a: { b } } = x` gives
   * b the node x with the steps "a" and "b". Empty for the whole value.
   */
  steps: readonly Step[]
}

export interface Parameter {
  from: 'parameter'
  of: Node
  /**
   * The place between the commas, counted from 0, so `self` takes 0 in a method of Python.
   */
  at: number
  /**
   * The text of the whole target: for `{ a, b }` the pattern, not one of the names in it.
   */
  name: string
  isRest: boolean
  steps: readonly Step[]
}

export type Binding =
  /** What a module exports, such as "os.path.join", or the module itself. */
  { from: 'module'; name: string } | ({ from: 'value' } & Value) | Parameter

/** What is put into a list, a map or an object after it was made. */
export interface Put extends Value {
  /** The variable that holds it. */
  base: Node
  path: readonly Step[]
}

export type Bindings = ReturnType<typeof findBindings>

/**
 * Makes the binding once the steps to a name are known, so that `bindTarget` serves values and
 * parameters alike.
 */
type BindingOf = (steps: readonly Step[]) => Binding

const LIST_PATTERN = /^(?:ArrayPattern|(?:Tuple|Array|Parenthesized)Expression)$/
/**
 * The prefix "node:" stays outside the group, so "node:fs" and "fs" give the same module name.
 */
const IMPORTS = {
  javascript:
    /^import\s+(?:type\s+)?(?:(\w+)\s*,?\s*)?(?:\*\s*as\s+(\w+)|\{([^}]*)\})?\s*from\s*["'](?:node:)?([^"']+)/,
  python: /^(?:from\s+([\w.]+)\s+)?import\s+\(?([^)]*)/,
}
const PUTS_ENTRY = /^(?:append(?:left)?|push|unshift|add|insert|set|setdefault|put)$/
const PUTS_ALL = /^(?:extend|update)$/

const isScope = (node: Node) => /^(?:Script|Block)$/.test(node.name) || isClass(node) || isFunction(node)

/** "a, b as c" as the names a and b, under which the code knows them. */
const listed = (names: string): [name: string, known: string][] =>
  names.split(',').flatMap((each) => {
    // An entry that doesn't fit, such as "*", is left out. Without "as", the name is known as
    // itself.
    const [, name, known = name] = /^\s*(?:type\s+)?([\w.]+)(?:\s+as\s+(\w+))?\s*$/.exec(each) ?? []
    return name ? [[name, known!]] : []
  })

const valueAt =
  (node: Node, ...first: Step[]): BindingOf =>
  (steps) => ({ from: 'value', node, steps: [...first, ...steps] })

/** Whether a function of Python is a method. Its parent is the class's body, or its own decorators. */
const isOfClass = ({ parent }: Node) =>
  (parent?.name === 'DecoratedStatement' ? parent.parent : parent)?.parent?.name === 'ClassDefinition'

/** Finds where the names of JavaScript and Python code get their values. */
export function findBindings(top: Node, { textOf, literalOf, stepOf, argumentsOf, placeIn }: Syntax) {
  const scopes = new Map<string, Map<string, Binding[]>>()
  const calls: Node[] = []
  // Known by name alone, so methods of different classes share a list when their names are equal.
  const methods = new Map<string, Node[]>()
  const puts: Put[] = []
  const assigned: [target: Node, value: Node][] = []
  /** Names that a function of Python declares as global. */
  const global = new Set<string>()

  const namesIn = (scope: Node) => scopes.get(keyOf(scope))
  const scopeOf = (node: Node): Node => ancestorOf(node, isScope) ?? top
  /** The innermost scope that knows the name. */
  const scopeKnowing = (used: Node) => {
    const name = textOf(used)
    return ancestorOf(used, (above) => !!namesIn(above)?.has(name))
  }

  // Adds a binding and replaces none, so a name that is assigned twice keeps both values.
  function bind(name: string, binding: Binding, scope: Node): void {
    const names = namesIn(scope) ?? new Map<string, Binding[]>()
    const known = names.get(name)
    if (known) known.push(binding)
    else names.set(name, [binding])
    scopes.set(keyOf(scope), names)
  }

  function noteMethod(name: string, node: Node): void {
    const known = methods.get(name)
    if (known) known.push(node)
    else methods.set(name, [node])
  }

  function put(target: Node, { node, steps }: Value, step?: Step): void {
    const place = placeIn(target)
    if (!place) return
    // `x.a = v` names the place in full, while `x.push(v)` needs a further step to the new entry.
    const path = step === undefined ? place.path : [...place.path, step]
    puts.push({ node, steps, base: place.base, path })
  }

  /** Binds each name of a target such as `[a, { b }]` to its part of the value. */
  function bindTarget(target: Node, bindingOf: BindingOf, scope?: Node, steps: readonly Step[] = []): void {
    // Without a given scope, an assignment goes to the variable that is already known, or to the
    // top as for an undeclared name.
    if (isName(target)) bind(textOf(target), bindingOf(steps), scope ?? scopeKnowing(target) ?? top)
    else if (LIST_PATTERN.test(target.name)) bindList(inBrackets(target), bindingOf, scope, steps)
    else if (target.name === 'MemberExpression') {
      const binding = bindingOf(steps)
      if (binding.from === 'value') put(target, binding)
      const key = inBrackets(target.getChild('Subscript') ?? target).at(-1)
      // When the step is only SOME, the expression in the brackets is kept under KEY, so that code
      // which goes through the keys of the object can find it.
      if (key && stepOf(target) === SOME) put(target.firstChild!, { node: key, steps: [] }, KEY)
    }
    for (const property of target.name === 'ObjectPattern' ? target.getChildren('PatternProperty') : []) {
      const [first, ...more] = childrenOf(property)
      // `{ a: b }` binds b, and `{ a }` binds a itself. The expression of a default is passed
      // over, since it is no definition or pattern.
      const known = more.find(({ name }) => /^VariableDefinition$|Pattern$/.test(name)) ?? first!
      bindTarget(known, bindingOf, scope, isSpread(first) ? steps : [...steps, literalOf(first)])
    }
  }

  function bindList(
    targets: readonly Node[],
    bindingOf: BindingOf,
    scope?: Node,
    steps: readonly Step[] = [],
  ): void {
    const groups = splitAt(targets, ',')
    // In `*a, b = x` the place of b depends on the length of x, so one rest entry turns the
    // positions of all others into SOME. The rest itself keeps the steps of the whole list.
    const hasRest = groups.some(([first]) => isSpread(first))
    for (const [at, group] of groups.entries()) {
      const target = group.find((node) => !isSpread(node))
      const own = isSpread(group[0]) ? steps : [...steps, hasRest ? SOME : at]
      if (target) bindTarget(target, bindingOf, scope, own)
    }
  }

  /** `a = b, c = d, e` of Python. */
  function bindAssignment(node: Node): void {
    // The type is dropped so that `a: str = b` has nothing but a in front of the operator. A bare
    // `a: str` has one side, which is taken off as the value, and binds nothing.
    const sides = splitAt(
      childrenOf(node).filter(({ name }) => name !== 'TypeDef'),
      'AssignOp',
    )
    // The last side holds the values, and each side before it is a target of its own. The last
    // node of a group is taken, which leaves out the star of `*a`.
    const values = splitAt(sides.pop()!, ',').flatMap((group) => group.at(-1) ?? [])
    for (const side of sides) {
      const targets = splitAt(side, ',').flatMap((group) => group.at(-1) ?? [])
      const [target] = targets
      if (!target) continue
      // Python wants `global` ahead of the assignment in a function, so the walk has noted the
      // name by now.
      const scope = global.has(textOf(target)) ? top : scopeOf(node)
      // In `a = b, c = d, e` the values are d and e. For b and c the counts match, so b gets d and
      // c gets e. For a alone, both are put into it as entries.
      if (values.length === 1 && targets.length === 1) bindTarget(target, valueAt(values[0]!), scope)
      else if (values.length === 1) bindList(side, valueAt(values[0]!), scope)
      else if (values.length === targets.length)
        for (const [at, each] of targets.entries()) bindTarget(each, valueAt(values[at]!), scope)
      else for (const value of values) put(target, { node: value, steps: [] }, EACH)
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
    // The body of `() => x` is a direct child too, and would be taken for the function's name.
    const named = /^(?:Lambda|Arrow)/.test(node.name)
      ? null
      : (node.getChild('VariableDefinition') ?? node.getChild('VariableName'))
    if (named) bind(textOf(named), valueAt(node)([]), scopeOf(node))
    // A method of JavaScript has a node of its own for its name, while Python's is a plain
    // function that only its place in a class tells apart.
    const method = node.getChild('PropertyDefinition') ?? (isOfClass(node) ? named : null)
    if (method) noteMethod(literalOf(method), node)
    for (const [at, group] of splitAt(inBrackets(node.getChild('ParamList')), ',').entries()) {
      const target = group.find((each) => isName(each) || each.name.endsWith('Pattern'))
      if (!target) continue
      const isRest = isSpread(group[0])
      const name = textOf(target)
      bindTarget(target, (steps) => ({ from: 'parameter', of: node, at, name, isRest, steps }), node)
      const byDefault = group[group.findIndex((each) => /^(?:Equals|AssignOp)$/.test(each.name)) + 1]
      // Without a default, `findIndex` gives -1 and `byDefault` is the group's first node, hence
      // the second test. A default is added beside the parameter's binding, as either may hold.
      if (byDefault && byDefault !== group[0]) bindTarget(target, valueAt(byDefault), node)
    }
  }

  function bindField(node: Node): void {
    const value = node.getChild('Equals')?.nextSibling
    const field = node.getChild('PropertyDefinition') ?? node.getChild('PrivatePropertyDefinition')
    if (!value || !field) return
    bind(literalOf(field), valueAt(value)([]), scopeOf(node))
    // A function in a field is called just like a method.
    if (isFunction(value)) noteMethod(literalOf(field), value)
  }

  function noteCall(call: Node): void {
    calls.push(call)
    const callee = calleeOf(call)
    const method = callee.name === 'MemberExpression' ? `${stepOf(callee)}` : ''
    const putsEntry = PUTS_ENTRY.test(method)
    if (!putsEntry && !PUTS_ALL.test(method)) return
    // A named argument, as in `d.update(a=p)`, goes under its name. `x.extend(list)` and
    // `x.push(...list)` add no step, since the entries of the list become entries of x.
    for (const { node, isSpread: isAll, key } of argumentsOf(call))
      put(callee.firstChild!, { node, steps: [] }, key ?? (putsEntry && !isAll ? EACH : undefined))
  }

  /** `for a, b in c` in a loop or a comprehension. */
  function bindLoop(node: Node, before: Node, list: Node): void {
    const targets: Node[] = []
    // Goes back from the last target to the nearest `for`, so a comprehension with several loops
    // gives each its own targets. In `for k, v in pairs`, v gets the steps EACH and 1.
    for (let each: Node | null = before; each && each.name !== 'for'; each = each.prevSibling)
      targets.unshift(each)
    if (targets.length > 1) bindList(targets, valueAt(list, EACH), node)
    else bindTarget(before, valueAt(list, EACH), node)
  }

  function visit(node: Node): void {
    const { name, firstChild: first, lastChild: last } = node
    if (!first || !last) return
    if (isFunction(node)) bindFunction(node)
    else if (isClass(node)) {
      const known = node.getChild('VariableDefinition') ?? node.getChild('VariableName')
      if (known) bind(textOf(known), valueAt(node)([]), scopeOf(node))
    } else if (name === 'PropertyDeclaration') bindField(node)
    else if (/^Import(?:Declaration|Statement)$/.test(name)) bindImport(node)
    else if (/^(?:Call|New)Expression$/.test(name)) noteCall(node)
    else if (name === 'AssignStatement') bindAssignment(node)
    else if (name === 'AssignmentExpression') {
      // "a += b" has a value of its own.
      assigned.push([first, textOf(first.nextSibling!) === '+=' ? node : last])
      if (isFunction(last) && first.name === 'MemberExpression') noteMethod(`${stepOf(first)}`, last)
    } else if (name === 'UpdateStatement') bindTarget(first, valueAt(node), scopeOf(node))
    else if (name === 'NamedExpression') bindTarget(first, valueAt(last), scopeOf(node))
    else if (name === 'ScopeStatement' && first.name === 'global')
      for (const each of node.getChildren('VariableName')) global.add(textOf(each))
    // Begins at the second child and ends before the last, so `before` and `next` exist for each
    // child visited.
    for (let child = first.nextSibling; child?.nextSibling; child = child.nextSibling) {
      const { prevSibling: before, nextSibling: next } = child
      if (child.name === 'Equals' && name === 'VariableDeclaration') {
        const target = before!.name === 'TypeAnnotation' ? before!.prevSibling! : before!
        bindTarget(target, valueAt(next), scopeOf(node))
      } else if (child.name === 'of' && name === 'ForOfSpec')
        bindTarget(before!, valueAt(next, EACH), node.parent!)
      else if (child.name === 'in' && node.getChild('for')) bindLoop(node, before!, next)
      else if (child.name === 'as' && name === 'WithStatement')
        bindTarget(next, valueAt(before!), scopeOf(node))
    }
  }

  const cursor = top.cursor()
  do visit(cursor.node)
  while (cursor.next())
  // Done during the walk, an assignment in a function to a variable declared further down would be
  // bound at the top instead.
  for (const [target, node] of assigned) bindTarget(target, valueAt(node))

  const none: readonly Binding[] = []
  return {
    calls: calls as readonly Node[],
    methods: methods as ReadonlyMap<string, readonly Node[]>,
    puts: puts as readonly Put[],
    /** The bindings of a name in the innermost scope that knows it. Each variable has a list of its own. */
    bindingsOf: oncePerNode((used): readonly Binding[] => {
      const scope = scopeKnowing(used)
      // The name is sure to be there, because `scopeKnowing` returns only a scope that has it.
      return scope ? namesIn(scope)!.get(textOf(used))! : none
    }),
    /** The bindings in a function or class itself. */
    namesIn: (scope: Node): ReadonlyMap<string, readonly Binding[]> => namesIn(scope) ?? new Map(),
  }
}
