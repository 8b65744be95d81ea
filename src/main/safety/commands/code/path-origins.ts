import type { Binding, Parameter } from './bindings.ts'
import { IS_CURRENT, RETURNS_TARGET } from './library-calls.ts'
import type { LinkedFiles } from './linked-files.ts'
import { isFollowed, type PathText } from './path-text.ts'
import { ARGUMENTS, PARSES_ARGUMENTS, type PathValues } from './path-values.ts'
import {
  branchesOf,
  calleeOf,
  childrenOf,
  isComprehension,
  isField,
  isFunction,
  isName,
  keyOf,
  type Node,
  splitAt,
} from './syntax.ts'

/** They tell about a file, or give its name, but no folder. */
const TELLS_NO_FOLDER =
  /^(?:require|name|stem|base|basename|suffix|ext(?:name)?|size|length|len|int|float|round|sum|count|index(?:Of)?|l?stat|exists|is_?(?:file|dir)|is(?:File|Directory)|get(?:size|[mc]time)|hexdigest|digest|strftime|load_\w+)$/i
const READS = /^(?:open|readFile|createReadStream|read_\w+)$/
/** Fields that are a part of a path itself. */
const OF_PATH = /^(?:path|dir|root|parents?|parentPath)$/
/** These functions give the entries that they get. */
const PASSES_ENTRIES =
  /^(?:Object\.\w+|Array\.from|Promise\.all|zip|enumerate|map|filter|sorted|reversed|list|set|tuple|dict|max|min|next|iter|(?:itertools|functools|copy)\.\w+|asyncio\.gather)$/
/** What their function gives only compares the entries. */
const COMPARES = /^(?:filter|find(?:Last)?|(?:toS|s)ort(?:ed)?|some|every)$/
const MAPS = /^(?:flatM|m)ap$/
const GETS_FIELD = /^(?:get|pop|setdefault)$/
const TAKES_ARGUMENTS = /\b(?:click|typer|fire|command|argument|option)\b/
const INPUT = /^(?:(?:sys|process)\.stdin|input|fileinput\.\w+)(?:\.|$)/
const JOINS = /^(?:(?:os\.)?path\.(?:join|resolve)|pathlib\.\w*Path)$/
const IS_TEMPLATE = /^(?:Template|Format)String$/
const IS_CALL = /^(?:Call|New)Expression$/
const FIELDS_MAX = 4

export interface OriginSearch {
  /** It is for all paths of the code, so that no input blocks the main thread for long. */
  budget: { steps: number }
  /** What is known of the folders to which paths are joined; undefined while one of them is followed. */
  bases: Map<string, PathOrigins | undefined>
  linked: LinkedFiles
  /** What has been followed already, in all files. */
  seen?: Set<string>
}

interface PathOrigins {
  paths: readonly PathText[]
  /** The way ends at a parameter that nothing in the code fills, so the path comes from elsewhere. */
  isOpen: boolean
}

/** The paths in a command such as 'find "/Users/me/Desktop" -name "*.png"', or the text itself. */
function pathsInCommand(text: string): PathText[] {
  if (/^[~/]/.test(text) || !/\s/.test(text)) return [{ text }]
  const found = text.matchAll(/"([~/][^"]*)"|'([~/][^']*)'|(?<!\S)([~/]\S*)/g)
  return [...found].map(([, double, single, bare]) => ({ text: (double ?? single ?? bare)! }))
}

/**
 * Finds where a path may come from when it can't be followed exactly: everything that gives a value to the names in its
 * expression, also in other files of the script. The fields of objects are told apart, and the entries of lists are not.
 */
export function originsOf(
  start: Node,
  code: PathValues,
  { budget, bases, linked, seen = new Set() }: OriginSearch,
  startFields: readonly string[] = [],
): PathOrigins {
  const { argumentsOf, literalOf, partsOf, returnsOf, stepOf, textOf } = code
  const { argumentFor, callsOf, classOf, functionsOf, gettersOf, passesOf, putsInto } = code
  const { bindingsOf, calls, nameOf, namesIn, parsed, placesOf, valuesOf } = code
  const paths: PathText[] = []
  let isOpen = false
  const ahead: [node: Node, fields: readonly string[]][] = []

  function go(node: Node | null | undefined, fields: readonly string[] = []): void {
    if (!node || fields.length > FIELDS_MAX || budget.steps <= 0) return
    budget.steps--
    const key = [code.file, keyOf(node), ...fields].join(' ')
    if (!seen.has(key)) ahead.push([node, fields])
    seen.add(key)
  }

  function goTo(other: PathValues, node: Node, fields: readonly string[]): void {
    const found = originsOf(node, other, { budget, bases, linked, seen }, fields)
    paths.push(...found.paths)
    isOpen ||= found.isOpen
  }

  /** Follows a name into the file of the script that exports it. */
  function ofImport(name: string, fields: readonly string[]) {
    const others = linked.exported([name, ...fields].join('.'), code)
    for (const other of others) goTo(other.code, other.node, other.fields)
    return others
  }

  function ofParameter(parameter: Parameter, fields: readonly string[]): void {
    const { of } = parameter
    for (const call of callsOf(of)) {
      const argument = argumentFor(parameter, argumentsOf(call))
      if (argument === undefined) for (const { node } of argumentsOf(call)) go(node, fields)
      else go(argument, fields)
    }
    // Whatever gets the function calls it with what else it has, as in "files.forEach(remove)".
    for (const call of passesOf(of)) {
      const callee = calleeOf(call)
      if (callee.name === 'MemberExpression') go(callee.firstChild, fields)
      for (const { node } of argumentsOf(call)) if (functionsOf(node).length === 0) go(node, fields)
    }
    const { parent } = of
    const decorators = parent?.name === 'DecoratedStatement' ? parent.getChildren('Decorator') : []
    const fillers = [...decorators.map(textOf), ...passesOf(of).map((call) => nameOf(calleeOf(call)))]
    if (fillers.some((filler) => TAKES_ARGUMENTS.test(filler))) paths.push(...code.given())
    const isWithin = (call: Node) => call.from >= of.from && call.to <= of.to
    if (fillers.length > 0 || !callsOf(of).every(isWithin)) return
    const others = linked.callsFromOthers(of, code)
    for (const { code: other, call } of others) {
      const given = other.argumentsOf(call)
      const argument = argumentFor(parameter, given)
      for (const node of argument === undefined ? given.map((part) => part.node) : [argument])
        if (node) goTo(other, node, fields)
    }
    if (others.length === 0 && linked.mayRun(of, code)) isOpen = true
  }

  function ofBinding(binding: Binding, fields: readonly string[]): void {
    if (binding.from === 'module') {
      ofImport(binding.name, fields)
      return
    }
    const own = [...binding.steps.filter(isField), ...fields]
    if (binding.from === 'value') go(binding.node, own)
    else ofParameter(binding, own)
  }

  function ofPuts(base: Node, fields: readonly string[]): void {
    for (const { path, node, steps } of putsInto(base)) {
      const names = path.filter(isField)
      if (names.every((name, at) => at >= fields.length || name === fields[at]))
        go(node, [...steps.filter(isField), ...fields.slice(names.length)])
    }
  }

  /** An object of a class of the code. */
  function ofObject(owner: Node, node: Node, fields: readonly string[]): void {
    const [name = '', ...rest] = fields
    const before = ahead.length
    for (const binding of namesIn(owner).get(name) ?? []) ofBinding(binding, rest)
    ofPuts(node, fields)
    if (ahead.length > before) return
    // A class without a constructor of its own takes its fields as arguments.
    const isMade = (call: Node) => {
      const made = classOf(call)
      return !!made && keyOf(made) === keyOf(owner)
    }
    for (const call of IS_CALL.test(node.name) ? [node] : calls.filter(isMade))
      for (const part of argumentsOf(call))
        if (part.key === undefined || part.key === name) go(part.node, rest)
  }

  function ofCall(node: Node, fields: readonly string[]): void {
    const callee = calleeOf(node)
    const functions = functionsOf(callee)
    for (const each of functions) go(each, fields)
    if (functions.length > 0) return
    const name = nameOf(callee)
    const method = callee.name === 'MemberExpression' ? `${stepOf(callee)}` : ''
    if (name === 'require') {
      ofImport(nameOf(node), fields)
      return
    }
    const others = name ? ofImport(name, fields) : []
    if (others.some((other) => isFunction(other.node))) return
    for (const other of name ? [] : linked.methodsOfOthers(method, code)) goTo(other.code, other.node, fields)
    const last = name.split('.').at(-1) || method
    if (TELLS_NO_FOLDER.test(last)) return
    if (READS.test(last)) {
      const file = name ? argumentsOf(node)[0]?.node : callee.firstChild
      // "readFileSync(0)" reads the standard input.
      const isInput = !!file && textOf(file) === '0'
      const files = isInput ? ['/dev/stdin'] : file ? valuesOf(file).flatMap(placesOf) : []
      const named = files.flatMap((path) => code.inFile(path, fields))
      paths.push(...named.map((text) => ({ text })))
      return
    }
    if (INPUT.test(name)) {
      paths.push(...code.given())
      return
    }
    if (PARSES_ARGUMENTS.test(last)) {
      const own = fields[0] === undefined ? undefined : parsed.declaredFor(fields[0])
      if (!own) paths.push(...code.given())
      for (const { byDefault } of own ? [own] : parsed.declared) go(byDefault)
      return
    }
    const given = argumentsOf(node).filter(
      (part, at) =>
        part.key !== 'key' &&
        !(COMPARES.test(last) && isFunction(part.node)) &&
        (at === 1 || !RETURNS_TARGET.test(name)),
    )
    const keepsFields = !!method || PASSES_ENTRIES.test(name)
    for (const part of given) go(part.node, keepsFields ? fields : [])
    // The function of "map" leads to the entries by itself.
    if (!method || (MAPS.test(method) && given.some((part) => isFunction(part.node)))) return
    const getsField = GETS_FIELD.test(method) && given[0]?.node.name === 'String'
    go(callee.firstChild, getsField ? [literalOf(given[0]!.node), ...fields] : fields)
  }

  function ofMember(node: Node, fields: readonly string[]): void {
    const step = stepOf(node)
    const name = nameOf(node)
    if (ARGUMENTS.test(name) || INPUT.test(name)) paths.push(...code.given())
    else if (typeof step === 'number' && ARGUMENTS.test(nameOf(node.firstChild!))) paths.push(...code.fed())
    else if (!TELLS_NO_FOLDER.test(`${step}`)) {
      for (const getter of gettersOf(node)) go(getter, fields)
      go(node.firstChild, isField(step) ? [step, ...fields] : fields)
    }
  }

  function ofParts(node: Node, fields: readonly string[]): void {
    const [field, ...rest] = fields
    const parts = partsOf(node)
    const named = parts.filter(({ key }) => key !== undefined && key === field)
    for (const part of named) go(part.node, rest)
    for (const part of named.length > 0 ? [] : parts) {
      go(part.node, fields)
      go(part.keyNode, fields)
    }
  }

  /** The folder in `join(folder, name)`, `folder / name` and `${folder}/${name}`. */
  function baseOf(node: Node): Node | null | undefined {
    if (IS_TEMPLATE.test(node.name)) {
      const [start, base, next] = code.templateParts(node)
      return start === '' && typeof base === 'object' && `${next}`.startsWith('/') ? base : undefined
    }
    if (node.name === 'BinaryExpression') {
      const [left, sign] = childrenOf(node)
      return sign && textOf(sign) === '/' ? left : undefined
    }
    if (!IS_CALL.test(node.name)) return undefined
    const [base, ...names] = argumentsOf(node)
    if (names.length === 0 || !JOINS.test(nameOf(calleeOf(node)))) return undefined
    return IS_CURRENT.test(textOf(base!.node)) ? undefined : base!.node
  }

  /** A name that is joined to a known folder leads to no other one. */
  function ofBase(base: Node): boolean {
    const key = `${code.file} ${keyOf(base)}`
    if (!bases.has(key)) {
      bases.set(key, undefined)
      bases.set(key, originsOf(base, code, { budget, bases, linked }))
    }
    const found = bases.get(key)
    if (found && (found.isOpen || found.paths.length === 0)) return false
    paths.push(...(found?.paths ?? []))
    return true
  }

  function follow(node: Node, fields: readonly string[]): void {
    const own = valuesOf(node, fields)
    const isOfPath = fields.length > 0 && fields.every((field) => OF_PATH.test(field))
    const known = (isOfPath && !own.some(isFollowed) ? valuesOf(node) : own).filter(isFollowed)
    paths.push(...known.flatMap(({ text }) => pathsInCommand(text)))
    if (known.length > 0 && known.length === own.length) return
    const base = fields.length === 0 ? baseOf(node) : undefined
    if (base && ofBase(base)) return
    const owner = classOf(node)
    if (owner) ofObject(owner, node, fields)
    else if (isFunction(node)) for (const value of returnsOf(node)) go(value, fields)
    else if (isName(node)) {
      for (const binding of bindingsOf(node)) ofBinding(binding, fields)
      ofPuts(node, fields)
    } else if (node.name === 'MemberExpression') ofMember(node, fields)
    else if (IS_CALL.test(node.name)) ofCall(node, fields)
    else if (/^(?:Array|Tuple|Set|Object|Dictionary)Expression$/.test(node.name)) ofParts(node, fields)
    else if (node.name === 'ConditionalExpression') for (const branch of branchesOf(node)) go(branch, fields)
    else if (isComprehension(node)) {
      const [given = []] = splitAt(childrenOf(node), 'for')
      for (const child of given) go(child, fields)
    } else if (!node.getChild('CompareOp')) for (const child of childrenOf(node)) go(child, fields)
  }

  go(start, startFields)
  for (let next = ahead.pop(); next; next = ahead.pop()) follow(...next)
  const withHome = ({ text }: PathText): PathText => ({ text: text.replace(/^~(?=\/|$)/, () => code.home) })
  return { paths: paths.map(withHome), isOpen: isOpen || budget.steps <= 0 }
}

/** The paths that the code names anywhere. */
export function pathsNamedIn({ top, valuesOf }: PathValues): PathText[] {
  const paths: PathText[] = []
  const ahead = [top]
  for (let node = ahead.pop(); node; node = ahead.pop()) {
    if (/^Import/.test(node.name)) continue
    const known = valuesOf(node).filter(isFollowed)
    paths.push(...known)
    if (known.length === 0) ahead.push(...childrenOf(node))
  }
  return paths
}
