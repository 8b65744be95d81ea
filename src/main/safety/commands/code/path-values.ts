import { basename, dirname, isAbsolute, join, normalize } from 'node:path'
import { type Binding, childrenOf, findBindings, isFunction, type Node } from './bindings.ts'

/** A text that an expression may have. It can hold `UNKNOWN`. */
export interface PathValue {
  text: string
  /** A `Path` of Python, whose methods act on its file. */
  isPath?: boolean
}

/** Stands for what can't be followed. */
export const UNKNOWN = '\0'

/** Where the code runs. */
export interface CodePlace {
  /** The script's path. */
  file: string
  /** `UNKNOWN` when the shell may stand anywhere. */
  cwd: string
  home: string
  temporary: string
  variable(name: string): string | undefined
}

const VALUES_MAX = 16
const DEPTH_MAX = 12

const HOMES = /^(?:os\.homedir|pathlib\.Path\.home)$/
const TEMPORARY = /^(?:os\.tmpdir|tempfile\.\w+)$/
const CURRENT = /^(?:process\.cwd|os\.getcwd|pathlib\.Path\.cwd)$/
const JOINS = /^(?:path\.resolve|os\.path\.join)$/
const PARENT = /^(?:os\.)?path\.dirname$/
const UNCHANGED =
  /^(?:(?:os\.)?path\.(?:normalize|abspath|realpath|normpath)|fs\.realpath|os\.fspath|str|String|url\.fileURLToPath|sorted|list|set|tuple|reversed|Array\.from|\w+\.promisify)$/
const KEEPS_VALUE = /^(?:resolve|absolute|expanduser|as_posix|trim|strip|rstrip|toString|sort|filter|slice)$/
const LISTS_NAMES = /^(?:fs\.readdir|os\.listdir)$/
const LISTS_PATHS = /^(?:os\.(?:walk|scandir)|fs\.opendir)$/
const LISTS_OWN = /^(?:i?terdir|r?glob|walk)$/
const GLOBS = /^(?:glob\.i?glob|fs\.glob|glob\.glob)$/

const isAbsolutePath = (text: string) => isAbsolute(text) || /^[a-z]:[\\/]/i.test(text)

/** "fs/promises.rm", "fs.promises.rm" and "fs-extra.rmSync" are all "fs.rm". */
const plainName = (name: string) =>
  name
    .replace(/^node:/, '')
    .replace(/^(?:fs\/promises|fs\.promises|fs-extra|graceful-fs)(?=\.|$)/, 'fs')
    .replace(/^path[./]posix/, 'path')
    .replace(/\.default(?=\.|$)/, '')
    .replace(/(?<=\w)Sync$/, '')

const joined = (parts: readonly string[]) =>
  parts.reduce((path, part) => (isAbsolutePath(part) ? part : path ? join(path, part) : part), '')

/** Every choice of one value for each part. */
const combined = (parts: readonly PathValue[][]): PathValue[][] =>
  parts.reduce<PathValue[][]>(
    (rows, values) => rows.flatMap((row) => values.map((value) => [...row, value])).slice(0, VALUES_MAX),
    [[]],
  )

/** Follows what the paths in JavaScript and Python code are made of. */
export function createPathValues(top: Node, text: string, place: CodePlace) {
  const textOf = ({ from, to }: Node) => text.slice(from, to)
  const { calls, callsOf, bindingsOf } = findBindings(top, textOf)
  const found = new Map<string, PathValue[]>()
  const unknown: PathValue[] = [{ text: UNKNOWN }]
  const one = (value: string, isPath = false): PathValue[] => [{ text: value, isPath }]

  const argsOf = (call: Node): Node[] =>
    childrenOf(call.getChild('ArgList')).filter(
      ({ name, nextSibling, prevSibling }) =>
        !/^[(),]$|^AssignOp$/.test(name) &&
        nextSibling?.name !== 'AssignOp' &&
        prevSibling?.name !== 'AssignOp',
    )
  const memberOf = (node: Node): string => {
    const named = node.getChild('PropertyName') ?? (node.getChild('Subscript') ?? node).getChild('String')
    return named ? textOf(named).replace(/^["']|["']$/g, '') : ''
  }

  /** The module or function that an expression stands for, such as "fs.rm". */
  function nameOf(node: Node | null, depth = 0): string {
    if (!node || depth > DEPTH_MAX) return ''
    const inner = (next: Node | null) => nameOf(next, depth + 1)
    switch (node.name) {
      case 'VariableName': {
        const [binding] = bindingsOf(node)
        if (!binding) return textOf(node)
        if (binding.from === 'module') return plainName(binding.name)
        if (binding.from === 'value') return isFunction(binding.node) ? '' : inner(binding.node)
        return binding.from === 'member' ? plainName(`${inner(binding.node)}.${binding.name}`) : ''
      }
      case 'MemberExpression': {
        const owner = inner(node.firstChild)
        const member = memberOf(node)
        return owner && member ? plainName(`${owner}.${member}`) : ''
      }
      case 'CallExpression': {
        const [argument] = argsOf(node)
        const callee = node.firstChild!
        if (/^(?:require|__import__)$/.test(textOf(callee)) && argument)
          return plainName(textOf(argument).replace(/["'`]/g, ''))
        return /promisify$/.test(textOf(callee)) ? inner(argument ?? null) : ''
      }
      case 'DynamicImport':
        return plainName(textOf(node.getChild('String') ?? node).replace(/["'`]/g, ''))
      case 'ImportMeta':
        return 'import.meta'
      case 'AwaitExpression':
      case 'ParenthesizedExpression':
        return inner(childrenOf(node).find(({ name }) => !/^(?:await|\()$/.test(name)) ?? null)
      default:
        return ''
    }
  }

  function knownValue(name: string): PathValue[] | undefined {
    const variable = /^(?:process\.env|os\.environ)\.(\w+)$/.exec(name)?.[1]
    if (variable) return one(place.variable(variable) ?? UNKNOWN)
    if (/^(?:__dirname|import\.meta\.dirname)$/.test(name)) return one(dirname(place.file))
    if (/^(?:__file(?:name)?(?:__)?|import\.meta\.(?:filename|url))$/.test(name)) return one(place.file)
    return undefined
  }

  function ofBinding(binding: Binding, depth: number): PathValue[] {
    if (binding.from === 'value') return valuesOf(binding.node, depth)
    if (binding.from === 'entry') return entriesOf(binding.node, depth)
    if (binding.from !== 'parameter') return unknown
    const { of, at } = binding
    const given = callsOf(of)
      .slice(0, VALUES_MAX)
      .flatMap((call) => {
        const argument = argsOf(call)[at]
        return argument ? valuesOf(argument, depth) : []
      })
    // "files.forEach((file) => …)"
    const call = of.parent?.name === 'ArgList' ? of.parent.parent : null
    const method = call?.firstChild?.name === 'MemberExpression' ? call.firstChild : null
    return at === 0 && method ? entriesOf(method.firstChild!, depth) : given
  }

  /** What a loop over the expression gets. */
  function entriesOf(node: Node, depth: number): PathValue[] {
    if (depth > DEPTH_MAX) return unknown
    const next = depth + 1
    if (/^(?:Array|Tuple)Expression$/.test(node.name))
      return childrenOf(node)
        .filter(({ name }) => !/^[[\](),]$/.test(name))
        .flatMap((entry) => valuesOf(entry, next))
    if (/^(?:Await|Parenthesized)Expression$/.test(node.name))
      return childrenOf(node)
        .filter(({ name }) => !/^(?:await|[()])$/.test(name))
        .flatMap((entry) => entriesOf(entry, next))
    if (node.name === 'VariableName') {
      const bindings = bindingsOf(node)
      return bindings.length === 0
        ? unknown
        : bindings.flatMap((binding) => (binding.from === 'value' ? entriesOf(binding.node, next) : unknown))
    }
    if (node.name !== 'CallExpression') return unknown
    const name = nameOf(node.firstChild)
    const [first] = argsOf(node)
    if (LISTS_NAMES.test(name)) return one(`./${UNKNOWN}`)
    const below = (folder: PathValue) => ({ text: join(folder.text, UNKNOWN), isPath: true })
    if (LISTS_PATHS.test(name) && first) return valuesOf(first, next).map(below)
    if (GLOBS.test(name) && first)
      return valuesOf(first, next).map((value) => ({ text: value.text.replace(/[*?[{].*$/s, UNKNOWN) }))
    if (UNCHANGED.test(name) && first) return entriesOf(first, next)
    const method = node.firstChild!.name === 'MemberExpression' ? node.firstChild! : null
    if (!method) return unknown
    const member = memberOf(method)
    if (!LISTS_OWN.test(member))
      return KEEPS_VALUE.test(member) ? entriesOf(method.firstChild!, next) : unknown
    return valuesOf(method.firstChild!, next).map(below)
  }

  function ofCall(node: Node, depth: number): PathValue[] {
    const callee = node.getChild('VariableName') ?? node.getChild('MemberExpression') ?? node.firstChild!
    const name = nameOf(callee)
    const args = argsOf(node)
    const given = () => combined(args.map((arg) => valuesOf(arg, depth)))
    const [first] = args
    if (HOMES.test(name)) return one(place.home, name.startsWith('pathlib'))
    if (TEMPORARY.test(name)) return one(join(place.temporary, UNKNOWN))
    if (CURRENT.test(name)) return one(place.cwd, name.startsWith('pathlib'))
    if (name === 'path.join')
      return given().map((parts) => ({ text: join(...parts.map(({ text }) => text)) }))
    if (JOINS.test(name)) return given().map((parts) => ({ text: joined(parts.map(({ text }) => text)) }))
    if (/^pathlib\.\w*Path$/.test(name))
      return given().map((parts) => ({ text: joined(parts.map(({ text }) => text)) || '.', isPath: true }))
    if (name === 'URL' && args.length === 2)
      return given().map(([path, base]) => ({ text: join(dirname(base!.text), path!.text) }))
    if (!first) {
      const method = callee.name === 'MemberExpression' && KEEPS_VALUE.test(memberOf(callee))
      return method ? valuesOf(callee.firstChild!, depth).map(withHome) : unknown
    }
    if (name === 'os.path.expanduser') return valuesOf(first, depth).map(withHome)
    if (PARENT.test(name)) return valuesOf(first, depth).map(parentOf)
    if (UNCHANGED.test(name)) return valuesOf(first, depth)
    if (/^(?:os\.getenv|os\.environ\.get)$/.test(name)) {
      const variable = textOf(first).replace(/["']/g, '')
      return one(place.variable(variable) ?? UNKNOWN)
    }
    if (callee.name === 'MemberExpression' && memberOf(callee) === 'joinpath')
      return combined([valuesOf(callee.firstChild!, depth), ...args.map((arg) => valuesOf(arg, depth))]).map(
        (parts) => ({ text: joined(parts.map(({ text }) => text)), isPath: true }),
      )
    return unknown
  }

  const withHome = ({ text, ...value }: PathValue) => ({
    ...value,
    text: text.replace(/^~(?=\/|$)/, () => place.home),
  })
  const parentOf = ({ text, ...value }: PathValue) => ({ ...value, text: dirname(text) })

  /** The text between the expressions of a template. */
  function ofTemplate(node: Node, depth: number): PathValue[] {
    const parts: PathValue[][] = []
    let at = node.from + /^\w*(?:"""|'''|["'`])/.exec(textOf(node))![0].length
    for (const hole of childrenOf(node)) {
      const expression =
        hole.name === 'Interpolation' ? hole.childAfter(hole.from + 2) : hole.childAfter(hole.from + 1)
      if (!expression) continue
      parts.push(one(text.slice(at, hole.from)), valuesOf(expression, depth))
      at = hole.to
    }
    parts.push(one(text.slice(at, node.to).replace(/(?:"""|'''|["'`])$/, '')))
    return combined(parts).map((row) => ({ text: row.map((value) => value.text).join('') }))
  }

  function ofBinary(node: Node, depth: number): PathValue[] {
    const [left, operator, right] = childrenOf(node)
    const sign = operator ? textOf(operator) : ''
    if (/^(?:\|\||\?\?|or)$/.test(sign)) return [...valuesOf(left!, depth), ...valuesOf(right!, depth)]
    if (sign === 'as') return valuesOf(left!, depth)
    if (sign !== '+' && sign !== '/') return unknown
    return combined([valuesOf(left!, depth), valuesOf(right!, depth)]).map(([a, b]) =>
      sign === '+'
        ? { text: a!.text + b!.text }
        : { text: a!.isPath || b!.isPath ? joined([a!.text, b!.text]) : UNKNOWN, isPath: true },
    )
  }

  function valuesOf(node: Node, depth = 0): PathValue[] {
    const key = `${node.name} ${node.from} ${node.to}`
    const known = found.get(key)
    if (known) return known
    if (depth > DEPTH_MAX) return unknown
    // A name may get its value from itself.
    found.set(key, unknown)
    const values = read(node, depth + 1).slice(0, VALUES_MAX)
    found.set(key, values)
    return values
  }

  function read(node: Node, next: number): PathValue[] {
    switch (node.name) {
      case 'String':
        return one(
          textOf(node)
            .replace(/^\w{0,2}("""|'''|["'`])([\s\S]*)\1$/, '$2')
            .replaceAll('\\\\', '\\'),
        )
      case 'TemplateString':
      case 'FormatString':
        return ofTemplate(node, next)
      case 'VariableName': {
        const bindings = bindingsOf(node)
        if (bindings.length === 0) return knownValue(textOf(node)) ?? unknown
        return bindings.slice(0, VALUES_MAX).flatMap((binding) => ofBinding(binding, next))
      }
      case 'MemberExpression': {
        const known = knownValue(nameOf(node))
        if (known) return known
        const member = memberOf(node)
        const owner = () => valuesOf(node.firstChild!, next)
        if (member === 'parent' || member === 'parentPath') return owner().map(parentOf)
        if (member === 'path') return owner()
        return member === 'name' ? owner().map((value) => ({ text: `./${basename(value.text)}` })) : unknown
      }
      case 'CallExpression':
      case 'NewExpression':
        return ofCall(node, next)
      case 'BinaryExpression':
        return ofBinary(node, next)
      case 'ConditionalExpression': {
        const parts = childrenOf(node).filter(({ name }) => !/^(?:LogicOp|if|else)$/.test(name))
        // The condition stands first in JavaScript, and between the values in Python.
        const branches = node.getChild('if') ? [parts[0]!, parts[2]!] : parts.slice(1)
        return branches.flatMap((branch) => valuesOf(branch, next))
      }
      case 'AwaitExpression':
      case 'ParenthesizedExpression':
      case 'PostfixExpression':
        return valuesOf(
          childrenOf(node).find(({ name }) => !/^(?:await|[()]|LogicOp)$/.test(name)) ?? top,
          next,
        )
      default:
        return unknown
    }
  }

  /** Where a value leads from each of the folders; the folder of the part that is known, when the end isn't. */
  function placesOf({ text }: PathValue, folders: readonly string[]): string[] {
    const [known = '', ...more] = text.split(UNKNOWN)
    if (text.startsWith(UNKNOWN) || !text) return []
    const path = more.length > 0 ? (/[\\/]$/.test(known) ? known : dirname(known)) : known
    const isKnown = (folder: string) => !folder.includes(UNKNOWN)
    const absolute = isAbsolutePath(path)
      ? [path]
      : folders.filter(isKnown).map((folder) => join(folder, path))
    return absolute.map((each) => normalize(each).replace(/(?<=.)[\\/]$/, ''))
  }

  return { calls, argsOf, memberOf, nameOf, valuesOf: (node: Node) => valuesOf(node), placesOf, textOf }
}
