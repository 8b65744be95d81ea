import type { Binding, Bindings, Parameter, Put } from './bindings.ts'
import {
  ancestorOf,
  calleeOf,
  isClass,
  isFunction,
  isName,
  keyOf,
  type Node,
  oncePerNode,
  type Part,
  type Syntax,
} from './syntax.ts'

const DEPTH_MAX = 4

/** Lists by what they belong to. */
function createGroups<K, T>() {
  const groups = new Map<K, T[]>()
  return {
    add(key: K, item: T): void {
      const known = groups.get(key)
      if (known) known.push(item)
      else groups.set(key, [item])
    },
    get: (key: K): readonly T[] => groups.get(key) ?? [],
  }
}

/** Finds which functions and objects of the code an expression stands for, and what they are given. */
export function findUses(
  { calls, methods, puts, bindingsOf, namesIn }: Bindings,
  { argumentsOf, stepOf, textOf }: Syntax,
) {
  /** The class of the object that "this", "self" or a call such as "Cleaner(folder)" stands for, or the named class. */
  const classOf = oncePerNode((node): Node | null => {
    if (node.name === 'this') return ancestorOf(node, isClass)
    if (isClass(node)) return node
    if (/^(?:Call|New)Expression$/.test(node.name)) {
      const callee = calleeOf(node)
      return isName(callee) ? classOf(callee) : null
    }
    const [binding] = isName(node) ? bindingsOf(node) : []
    if (binding?.from === 'value') return isClass(binding.node) ? binding.node : null
    const isFirst = binding?.from === 'parameter' && binding.at === 0 && /^(?:self|cls)$/.test(binding.name)
    return isFirst ? ancestorOf(node, isClass) : null
  })

  const constructorsOf = (made: Node): Node[] =>
    ['__init__', 'constructor']
      .flatMap((name) => methods.get(name) ?? [])
      .filter((method) => keyOf(ancestorOf(method, isClass) ?? method) === keyOf(made))

  /** The functions of the code that an expression may stand for. */
  function functionsOf(node: Node, depth = 0): readonly Node[] {
    if (isFunction(node)) return [node]
    if (depth > DEPTH_MAX) return []
    if (isClass(node)) return constructorsOf(node)
    if (isName(node))
      return bindingsOf(node).flatMap((binding) =>
        binding.from === 'value' && binding.steps.length === 0 ? functionsOf(binding.node, depth + 1) : [],
      )
    if (node.name !== 'MemberExpression') return []
    const owner = node.firstChild!
    const isOfModule = isName(owner) && bindingsOf(owner).some(({ from }) => from === 'module')
    return isOfModule ? [] : (methods.get(`${stepOf(node)}`) ?? [])
  }

  const callsByFunction = createGroups<string, Node>()
  const passesByFunction = createGroups<string, Node>()
  /** The parameters that get a variable, as `found` in "collect(folder, found)". */
  const parametersByVariable = createGroups<readonly Binding[], readonly Binding[]>()
  for (const call of calls) {
    const called = functionsOf(calleeOf(call))
    for (const each of called) callsByFunction.add(keyOf(each), call)
    for (const [at, { node }] of argumentsOf(call).entries()) {
      if (!isClass(node)) for (const each of functionsOf(node)) passesByFunction.add(keyOf(each), call)
      if (!isName(node) || bindingsOf(node).length === 0) continue
      for (const each of called)
        for (const names of namesIn(each).values())
          if (names.some((binding) => binding.from === 'parameter' && binding.at === at))
            parametersByVariable.add(bindingsOf(node), names)
    }
  }

  /** Objects of a class belong together, and so do the uses of a variable. */
  const holderOf = (base: Node) => {
    const owner = classOf(base)
    if (owner) return keyOf(owner)
    const names = bindingsOf(base)
    return names.length > 0 ? names : textOf(base)
  }
  const putsByHolder = createGroups<string | readonly Binding[], Put>()
  for (const put of puts) putsByHolder.add(holderOf(put.base), put)

  /** Where a call gives a parameter. A method of Python gets its object first. */
  const positionOf = ({ of, at }: Parameter) =>
    /^\(\s*(?:self|cls)\b/.test(textOf(of.getChild('ParamList') ?? of)) ? at - 1 : at
  const withoutNames = (parts: readonly Part[]) => parts.filter(({ key }) => key === undefined)

  return {
    classOf,
    functionsOf,
    /** The functions that compute a property. */
    gettersOf: (member: Node): readonly Node[] =>
      functionsOf(member).filter(
        (each) =>
          each.getChild('get') ||
          (each.parent?.name === 'DecoratedStatement' && /property/.test(textOf(each.parent.firstChild!))),
      ),
    /** The calls of a function of the code. */
    callsOf: (called: Node) => callsByFunction.get(keyOf(called)),
    /** The calls that get a function of the code as an argument. */
    passesOf: (passed: Node) => passesByFunction.get(keyOf(passed)),
    /** What the code puts into a variable, or into the objects of a class. */
    putsInto(base: Node): readonly Put[] {
      const holder = holderOf(base)
      const others = typeof holder === 'string' ? [] : parametersByVariable.get(holder)
      return [holder, ...others].flatMap((each) => putsByHolder.get(each))
    },
    /** What a call's arguments give for a parameter: null when they leave it out, undefined when that is unknown. */
    argumentFor(parameter: Parameter, parts: readonly Part[]): Node | null | undefined {
      if (parameter.isRest || parts.some(({ isSpread }) => isSpread)) return undefined
      const named = parts.find(({ key }) => key === parameter.name)
      return (named ?? withoutNames(parts)[positionOf(parameter)])?.node ?? null
    },
    /** What a call's arguments give for a parameter such as "...args". */
    argumentsForRest: (parameter: Parameter, parts: readonly Part[]): readonly Part[] =>
      withoutNames(parts).slice(positionOf(parameter)),
  }
}
