/*
 * Works out, without running the code, which texts an expression may have, and puts UNKNOWN where
 * that can't be told. valuesOf is the centre: it caches, sets the limits and hands the node to
 * read, which picks a helper by the kind of node, and the helpers call valuesOf again for the
 * parts. The steps say which part of a value is wanted: a member access puts its step in front,
 * and lists, objects and bindings use the steps up. The cache and the depth are shared by all
 * calls for one piece of code.
 */
import { dirname } from 'node:path'
import { type Binding, findBindings } from './bindings.ts'
import { findDeclaredArguments } from './declared-arguments.ts'
import { type CodePlace, createLibraryCalls, shifted } from './library-calls.ts'
import { createModuleNames } from './module-names.ts'
import {
  combined,
  filledTemplate,
  isFollowed,
  joined,
  nameIn,
  type PathText,
  parentOf,
  placesOf,
  UNKNOWN,
} from './path-text.ts'
import {
  branchesOf,
  calleeOf,
  childrenOf,
  createSyntax,
  EACH,
  isComprehension,
  isField,
  KEY,
  keyOf,
  leadsTo,
  type Node,
  type Step,
} from './syntax.ts'
import { findUses } from './uses.ts'

export type PathValues = ReturnType<typeof createPathValues>

/**
 * Bounds the values, bindings, callers and puts that are looked at for one expression.
 */
const VALUES_MAX = 16
const DEPTH_MAX = 12
/**
 * Without this limit, code like `a = a.next` would make the steps longer at each turn and never
 * meet the same cache key again.
 */
const STEPS_MAX = 5
/** Code that needs more would hold up the main thread. */
const READS_MAX = 100_000

const FILE_NAME = /^(?:name|stem|base)$/
/** The list of what the script is given. */
export const ARGUMENTS = /^(?:sys|process|Bun)\.argv$/
/** They give an object with what the script is given. */
export const PARSES_ARGUMENTS = /^(?:parse_(?:known_)?args|parseArgs|parseSync|opts|minimist)$/

/** Follows what the paths in JavaScript and Python code are made of. */
export function createPathValues(top: Node, text: string, place: CodePlace) {
  const syntax = createSyntax(text)
  const { textOf, stepOf, partsOf, argumentsOf, returnsOf } = syntax
  const bindings = findBindings(top, syntax)
  const { bindingsOf, calls, namesIn } = bindings
  const uses = findUses(bindings, syntax)
  const { argumentFor, callsOf, classOf, functionsOf, gettersOf, putsInto } = uses
  const nameOf = createModuleNames(bindings, syntax)
  const parsed = findDeclaredArguments(calls, place.args, syntax)
  const ofLibraryCall = createLibraryCalls(place, syntax, (node, steps) => valuesOf(node, steps))

  // The key holds the node and the steps, as one node has other values for other steps. valuesOf
  // needs this map and the depth, so nothing may call it before both are set up.
  const found = new Map<string, readonly PathText[]>()
  const unknown: readonly PathText[] = [{ text: UNKNOWN }]
  const one = (value: string, isPath = false): PathText[] => [{ text: value, isPath }]
  let depth = 0

  // Named arguments are left out, so that positions count as in the call: `f(a, key=b)` gives just
  // `a`.
  const argsOf = (call: Node): Node[] =>
    argumentsOf(call).flatMap(({ node, key }) => (key === undefined ? node : []))
  /** The name of a property or method; empty for any other part. */
  const memberOf = (node: Node): string => {
    const step = node.name === 'MemberExpression' ? stepOf(node) : undefined
    return isField(step) ? step : ''
  }

  // Undefined means that the name is none of these, and the caller goes on looking. A variable of
  // the environment without a value is UNKNOWN instead, which ends the search.
  function knownValue(name: string): PathText[] | undefined {
    const variable = /^(?:process\.env|os\.environ)\.(\w+)$/.exec(name)?.[1]
    if (variable) return one(place.variable(variable) ?? UNKNOWN)
    if (/^(?:__dirname|import\.meta\.dirname)$/.test(name)) return one(dirname(place.file))
    if (/^(?:__file(?:name)?(?:__)?|import\.meta\.(?:filename|url))$/.test(name)) return one(place.file)
    return undefined
  }

  /** "sys.argv" begins with the script, and "process.argv" with the interpreter. */
  function ofArguments(name: string, [step]: readonly Step[]): readonly PathText[] {
    // With the one argument "a.png", `sys.argv[1]` and `process.argv[2]` both give "a.png". An
    // index past the end, or that of the interpreter, gives UNKNOWN.
    const given = name.startsWith('sys') ? [place.file, ...place.args] : ['', place.file, ...place.args]
    if (typeof step === 'number') return one(given.at(step) || UNKNOWN)
    // Any other step leads to all arguments, but not to the script itself.
    return step && place.args.length > 0 ? place.args.flatMap((each) => one(each)) : unknown
  }

  /** What the script gets for a field of its parsed arguments. */
  function ofParsed(steps: readonly Step[]): readonly PathText[] {
    // Only the last field counts, so `parsed.values.out` and `parsed.out` both ask for "out". What
    // was really given wins over the declared default.
    const field = steps.findLast(isField)
    const given = field === undefined ? undefined : parsed.givenFor(field)
    // It is marked as a path, since ofBinary joins with `/` only when one side is a path.
    if (given !== undefined) return one(given, true)
    const byDefault = field === undefined ? undefined : parsed.declaredFor(field)?.byDefault
    return byDefault ? valuesOf(byDefault) : unknown
  }

  function ofBinding(binding: Binding, steps: readonly Step[]): readonly PathText[] {
    if (binding.from === 'module') return unknown
    // The steps of the binding come first: after `const { a } = x`, the expression `a.b` asks `x`
    // for "a" and then "b".
    const ahead = [...binding.steps, ...steps]
    if (binding.from === 'value') return valuesOf(binding.node, ahead)
    const { of, at } = binding
    // "files.forEach((file) => …)"
    const call = of.parent?.name === 'ArgList' ? of.parent.parent : null
    const method = call?.firstChild?.name === 'MemberExpression' ? call.firstChild : null
    // The first parameter of a callback gets an entry of the object whose method is called, hence
    // EACH. The callback of `then` gets the whole value, so no step is added.
    if (at === 0 && method)
      return valuesOf(method.firstChild!, memberOf(method) === 'then' ? ahead : [EACH, ...ahead])
    // All callers count, not just the one from which the search came, so a function called with
    // "/a" and "/b" has both values everywhere.
    const callers = callsOf(of)
    return callers.length === 0
      ? unknown
      : callers.slice(0, VALUES_MAX).flatMap((each) => {
          // The results differ: undefined means that the argument can't be told and gives unknown,
          // while null adds no value at all.
          const argument = argumentFor(binding, argumentsOf(each))
          return argument === undefined ? unknown : argument ? valuesOf(argument, ahead) : []
        })
  }

  /** What the code puts into a list or an object behind its first value. */
  const ofPuts = (base: Node, steps: readonly Step[]): PathText[] =>
    steps.length === 0
      ? []
      : putsInto(base)
          .filter(
            ({ path }) => path.length <= steps.length && path.every((step, at) => leadsTo(steps[at]!, step)),
          )
          .slice(0, VALUES_MAX)
          .flatMap((put) => valuesOf(put.node, [...put.steps, ...steps.slice(put.path.length)]))

  /** What an object of a class has under a name. */
  function ofObject(owner: Node, node: Node, steps: readonly Step[]): readonly PathText[] {
    // The first step is the name of the field. Its values come from the body of the class, from
    // what is put into the object later, and from an argument of the same name where the object is
    // made, as in `Job(out="/tmp").out`.
    const [name, ...rest] = steps
    const given = /^(?:Call|New)Expression$/.test(node.name) ? argumentsOf(node) : []
    const values = [
      ...(namesIn(owner).get(`${name}`) ?? []).flatMap((binding) => ofBinding(binding, rest)),
      ...ofPuts(node, steps),
      ...given.flatMap((part) => (part.key === name ? valuesOf(part.node, rest) : [])),
    ]
    return values.length > 0 ? values : unknown
  }

  function ofMember(node: Node, steps: readonly Step[]): readonly PathText[] {
    const name = nameOf(node)
    if (ARGUMENTS.test(name)) return ofArguments(name, steps)
    const known = steps.length === 0 && knownValue(name)
    if (known) return known
    const owner = node.firstChild!
    const step = stepOf(node)
    if (step === undefined) {
      // Without a step the brackets are read as a slice: `[2:]` starts at 2, and `[:3]` has no
      // number in front and starts at 0.
      const start = Number(/^\[\s*(\d*)/.exec(textOf(node.lastChild!))?.[1] || 0)
      return valuesOf(owner, shifted(steps, start))
    }
    // The owner gets the longer list of steps, while the value of a getter already is the member
    // and needs only the rest.
    const part = [
      ...valuesOf(owner, [step, ...steps]),
      ...gettersOf(node).flatMap((getter) => returnsOf(getter).flatMap((value) => valuesOf(value, steps))),
    ]
    // A field that the code defines itself comes first. Names like "parent" are taken for those of
    // a path only when nothing was found and no step is left.
    if (steps.length > 0 || part.some(isFollowed)) return part
    if (step === 'parent' || step === 'parentPath') return valuesOf(owner).map(parentOf)
    if (step === 'path') return valuesOf(owner)
    // For "/a/b.png" the name is "./b.png", a relative path that placesOf later joins to each
    // folder.
    return FILE_NAME.test(`${step}`) ? valuesOf(owner).map(nameIn) : part
  }

  function ofCall(node: Node, steps: readonly Step[]): readonly PathText[] {
    const callee = calleeOf(node)
    const functions = functionsOf(callee)
    if (functions.length > VALUES_MAX) return unknown
    // Functions of the code go before those of a library, even under the same name. The arguments
    // of this call come in through ofBinding, once a returned value leads to a parameter.
    if (functions.length > 0)
      return functions.flatMap((each) => returnsOf(each).flatMap((value) => valuesOf(value, steps)))
    const member = memberOf(callee)
    const name = nameOf(callee)
    if (PARSES_ARGUMENTS.test(member || name)) return ofParsed(steps)
    const method = member ? { owner: callee.firstChild!, name: member } : undefined
    return ofLibraryCall({ node, name, method, args: argsOf(node), steps }) ?? unknown
  }

  /** The expressions of a template, and the text between them. */
  function templateParts(node: Node): (Node | string)[] {
    const parts: (Node | string)[] = []
    // The opening of `f"""` takes four characters. Triple quotes are tried first, or two of the
    // quotes would be left in the text.
    let at = node.from + /^\w*(?:"""|'''|["'`])/.exec(textOf(node))![0].length
    for (const hole of childrenOf(node)) {
      // The expression comes after `${` in an Interpolation and after a single `{` in other holes.
      const expression = hole.childAfter(hole.from + (hole.name === 'Interpolation' ? 2 : 1))
      if (!expression) continue
      parts.push(text.slice(at, hole.from), expression)
      at = hole.to
    }
    // Texts and expressions take turns, and a text stands at both ends even when it is empty:
    // `${dir}/a` gives "", `dir` and "/a". The search for a base folder in path-origins relies on
    // this order.
    return [...parts, text.slice(at, node.to).replace(/(?:"""|'''|["'`])$/, '')]
  }

  function ofBinary(node: Node, steps: readonly Step[]): readonly PathText[] {
    const [left, operator, right] = childrenOf(node)
    const sign = operator ? textOf(operator) : ''
    // When a part is wanted, `+` joins lists, so the entry may come from either side. Without
    // steps it joins texts.
    const addsLists = steps.length > 0 && sign === '+'
    if (addsLists || /^(?:\|\||\?\?|or)$/.test(sign))
      return [...valuesOf(left!, steps), ...valuesOf(right!, steps)]
    if (sign === 'as' || sign === 'satisfies') return valuesOf(left!, steps)
    if (steps.length > 0 || (sign !== '+' && sign !== '/')) return unknown
    // Every left value meets every right one, up to the limit of combined. `Path("/a") / "b"`
    // gives "/a/b", but a `/` without a path on either side is a division and stays UNKNOWN.
    return combined([valuesOf(left!), valuesOf(right!)]).map((both) => {
      if (sign === '+') return { text: both.map((each) => each.text).join('') }
      return { text: both.some(({ isPath }) => isPath) ? joined(both) : UNKNOWN, isPath: true }
    })
  }

  /** The entries or properties to which the first step leads. */
  function ofParts(node: Node, [step, ...rest]: readonly Step[]): readonly PathText[] {
    if (step === undefined) return unknown
    const parts = partsOf(node)
    if (step === KEY) return parts.flatMap(({ keyNode }) => (keyNode ? valuesOf(keyNode, rest) : []))
    // A spread part has an unknown number of entries, so positions mean nothing beside it and all
    // parts may be the one.
    const hasOrder = typeof step === 'number' && !parts.some(({ isSpread }) => isSpread)
    // Two slices also serve a negative step: -1 takes the last part, where `slice(-1, 0)` would be
    // empty.
    const chosen = hasOrder
      ? parts.slice(step).slice(0, 1)
      : parts.filter(({ key }) => key === undefined || !isField(step) || key === step)
    // A spread part is itself a list or an object, so the same step is asked of it again. For
    // other parts the step is used up.
    return chosen.flatMap((part) => valuesOf(part.node, part.isSpread ? [step, ...rest] : rest))
  }

  function ofComprehension(node: Node, steps: readonly Step[]): readonly PathText[] {
    // The opening bracket is dropped. `{k: v for …}` then begins with `k`, ":" and `v`, while in a
    // list the second child isn't ":".
    const [first, separator, value] = childrenOf(node).slice(1)
    if (steps.length === 0) return unknown
    return valuesOf(separator?.name === ':' && steps[0] !== KEY ? value! : first!, steps.slice(1))
  }

  /** The texts that an expression may have, or the part of it to which the steps lead. */
  function valuesOf(node: Node, steps: readonly Step[] = []): readonly PathText[] {
    // UNKNOWN keeps the pieces of the key apart, so that different steps can't run together into
    // the same key.
    const key = [keyOf(node), ...steps].join(UNKNOWN)
    const known = found.get(key)
    if (known) return known
    // This result isn't cached here, since a later call from a lower depth may still find the
    // value.
    if (depth >= DEPTH_MAX || steps.length > STEPS_MAX || found.size > READS_MAX) return unknown
    // A name may get its value from itself.
    found.set(key, unknown)
    depth++
    const values = read(node, steps)
    depth--
    // Twenty values become the first sixteen and one UNKNOWN, which tells callers that the list
    // isn't complete.
    const kept = values.length > VALUES_MAX ? [...values.slice(0, VALUES_MAX), ...unknown] : values
    found.set(key, kept)
    return kept
  }

  function read(node: Node, steps: readonly Step[]): readonly PathText[] {
    // This comes before the switch, because a call or a name can stand for an object of a class.
    const owner = classOf(node)
    if (owner) return ofObject(owner, node, steps)
    if (isComprehension(node)) return ofComprehension(node, steps)
    switch (node.name) {
      case 'String': {
        // Up to two letters before the quotes, such as `rb`, go away with them. Of the escapes
        // only the doubled backslash is resolved.
        const literal = textOf(node).replace(/^\w{0,2}("""|'''|["'`])([\s\S]*)\1$/, '$2')
        return steps.length > 0 ? unknown : one(literal.replaceAll('\\\\', '\\'))
      }
      case 'TemplateString':
      case 'FormatString':
        return steps.length > 0 ? unknown : filledTemplate(templateParts(node), valuesOf)
      case 'VariableName':
      case 'PropertyDefinition': {
        const names = bindingsOf(node)
        if (names.length === 0) return (steps.length === 0 && knownValue(textOf(node))) || unknown
        // All bindings count, as it isn't traced which of them runs last: after `p = "/a"` and `p
        // = "/b"`, both are possible.
        const values = names.slice(0, VALUES_MAX).flatMap((binding) => ofBinding(binding, steps))
        return [...values, ...ofPuts(node, steps)]
      }
      case 'MemberExpression':
        return ofMember(node, steps)
      case 'CallExpression':
      case 'NewExpression':
        return ofCall(node, steps)
      case 'BinaryExpression':
        return ofBinary(node, steps)
      case 'ArrayExpression':
      case 'TupleExpression':
      case 'SetExpression':
      case 'ObjectExpression':
      case 'DictionaryExpression':
        return ofParts(node, steps)
      case 'ConditionalExpression':
        // The condition isn't judged, so both outcomes are kept.
        return branchesOf(node).flatMap((branch) => valuesOf(branch, steps))
      case 'AwaitExpression':
      case 'ParenthesizedExpression':
      case 'PostfixExpression': {
        const inner = childrenOf(node).find(({ name }) => !/^(?:await|[()]|LogicOp)$/.test(name))
        return inner ? valuesOf(inner, steps) : unknown
      }
      default:
        return unknown
    }
  }

  const entered = calls.flatMap((call) =>
    /^(?:process|os)\.chdir$/.test(nameOf(calleeOf(call))) ? argsOf(call).slice(0, 1) : [],
  )
  // Any chdir may have run before a path is used. With "/w" as the start and `chdir("sub")`,
  // "a.txt" can be "/w/a.txt" or "/w/sub/a.txt". Each such folder is taken from the start, not
  // from the chdir before it.
  const folders = [
    place.cwd,
    ...entered.flatMap((folder) => valuesOf(folder).flatMap((path) => placesOf(path, [place.cwd]))),
  ]

  // linkFiles tells files apart by comparing these objects themselves, so a file of a script needs
  // one shared object, not a new one for each question.
  return {
    ...syntax,
    ...uses,
    argsOf,
    bindingsOf,
    calls,
    file: place.file,
    home: place.home,
    memberOf,
    methods: bindings.methods,
    nameOf,
    namesIn,
    parsed,
    templateParts,
    /** The places to which a path may lead from the folders in which the code stands. */
    placesOf: (path: PathText) => placesOf(path, folders),
    inFile: place.inFile,
    // `place.fed` is asked at each call, not when this object is made.
    fed: () => place.fed().flatMap((each) => one(each)),
    /** What the script gets from the command line. */
    given: () => [...place.args, ...place.fed()].flatMap((each) => one(each)),
    top,
    valuesOf,
  }
}
