import { dirname, join } from 'node:path'
import { anyIn, combined, isFollowed, joined, nameIn, type PathText, parentOf, UNKNOWN } from './path-text.ts'
import { EACH, isField, isFunction, KEY, type Node, SOME, type Step, type Syntax } from './syntax.ts'

const HOMES = /^(?:os\.homedir|pathlib\.Path\.home)$/
const TEMPORARY = /^(?:os\.tmpdir|tempfile\.\w+)$/
const CURRENT = /^(?:process\.cwd|os\.getcwd|pathlib\.Path\.cwd)$/
export const IS_CURRENT = /^process\.cwd\(\)$/
const PARENT = /^(?:os\.)?path\.dirname$/
const NAME = /^(?:os\.)?path\.basename$/
const SPLITS = /^(?:os\.)?path\.split(?:ext)?$/
/** They return what they get, or the same path. */
export const UNCHANGED =
  /^(?:(?:os\.)?path\.(?:normalize|abspath|realpath|normpath)|fs\.realpath|os\.fspath|str|String|url\.fileURLToPath|sorted|list|set|tuple|reversed|Array\.from|\w+\.promisify)$/
const KEEPS_VALUE =
  /^(?:resolve|absolute|expanduser|as_posix|trim|strip|rstrip|toString|(?:toS|s)ort(?:ed)?|reverse|toReversed|filter|slice|copy)$/
/** They return the path of what they have made, which their second argument names. */
export const RETURNS_TARGET = /^shutil\.(?:copy2?|copyfile|copytree|move)$/
const CHANGES_NAME = /^with_(?:suffix|name|stem)$/
const LISTS_NAMES = /^(?:fs\.readdir|os\.listdir)$/
const LISTS_PATHS = /^(?:os\.(?:walk|scandir)|fs\.opendir)$/
const LISTS_OWN = /^(?:iterdir|r?glob|walk)$/
/** The functions that list the files that a pattern matches. */
export const GLOBS =
  /^(?:glob|glob\.(?:i?glob|sync)|fs\.glob|tinyglobby\.glob|fast-glob(?:\.\w+)?|globby(?:\.\w+)?)$/
const PICKS = /^(?:max|min|next)$/
const PICKS_OWN = /^(?:pop|popleft|shift|at|find)$/

/** Where the code runs. */
export interface CodePlace {
  /** The script's path. */
  file: string
  /** What the script is given. */
  args: readonly string[]
  /** The paths that other commands may give to the script. */
  fed(): readonly string[]
  /** `UNKNOWN` when the shell may stand anywhere. */
  cwd: string
  home: string
  temporary: string
  variable(name: string): string | undefined
  /** The paths in a file of data, or in the part of it to which the fields lead. */
  inFile(path: string, fields: readonly string[]): readonly string[]
}

/** A call of a function or method that the code doesn't define. */
interface LibraryCall {
  node: Node
  /** Such as "fs.rm"; empty for a method of an object. */
  name: string
  /** The object and its method. */
  method: { owner: Node; name: string } | undefined
  /** The arguments without names. */
  args: readonly Node[]
  /** The part of the result that is asked for. */
  steps: readonly Step[]
}

type Follow = (node: Node, steps?: readonly Step[]) => readonly PathText[]

/** The steps into a list of which the code takes the entries from the position `start` on. */
export const shifted = ([first, ...rest]: readonly Step[], start: number): readonly Step[] =>
  first === undefined ? [] : [typeof first === 'number' && first >= 0 ? first + start : first, ...rest]

/** Tells which paths the functions of the languages' libraries give; undefined for all others. */
export function createLibraryCalls(place: CodePlace, { returnsOf, textOf }: Syntax, follow: Follow) {
  const withHome = ({ text, ...path }: PathText) => ({
    ...path,
    text: text.replace(/^~(?=\/|$)/, () => place.home),
  })
  const one = (text: string, isPath = false): PathText[] => [{ text, isPath }]

  function ofPath({ name, args, method }: LibraryCall): readonly PathText[] | undefined {
    const [first] = args
    // "path.resolve" begins there anyway.
    const parts = args.filter(
      (arg) => name !== 'path.resolve' || args.length === 1 || !IS_CURRENT.test(textOf(arg)),
    )
    const given = () => combined(parts.map((arg) => follow(arg)))
    if (HOMES.test(name)) return one(place.home, name.startsWith('pathlib'))
    if (CURRENT.test(name)) return one(place.cwd, name.startsWith('pathlib'))
    if (name === 'path.join')
      return given().map((parts) => ({ text: join(...parts.map(({ text }) => text)) }))
    if (/^(?:path\.resolve|os\.path\.join)$/.test(name))
      return given().map((parts) => ({ text: joined(parts) }))
    if (/^pathlib\.\w*Path$/.test(name))
      return given().map((parts) => ({ text: joined(parts) || '.', isPath: true }))
    if (name === 'URL' && args.length === 2)
      return given().map(([path, base]) => ({ text: join(dirname(base!.text), path!.text) }))
    if (method && CHANGES_NAME.test(method.name))
      return follow(method.owner).map((path) => anyIn(parentOf(path)))
    if (!first) return undefined
    if (method?.name === 'replace' && args.length === 2) return replaced(follow(method.owner), args)
    if (RETURNS_TARGET.test(name) && args[1]) return follow(args[1])
    if (name === 'fs.mkdtemp') return follow(first).map(({ text }) => ({ text: text + UNKNOWN }))
    if (name === 'os.path.expanduser') return follow(first).map(withHome)
    if (PARENT.test(name)) return follow(first).map(parentOf)
    if (NAME.test(name)) return follow(first).map(nameIn)
    if (/^(?:os\.getenv|os\.environ\.get)$/.test(name))
      return one(place.variable(textOf(first).replace(/["']/g, '')) ?? UNKNOWN)
    if (method?.name === 'joinpath')
      return combined([method.owner, ...args].map((each) => follow(each))).map((parts) => ({
        text: joined(parts),
        isPath: true,
      }))
    return undefined
  }

  /** "path.replace(from, to)" changes the folder in front, or only the file's name. */
  const replaced = (paths: readonly PathText[], args: readonly Node[]): PathText[] =>
    combined([paths, ...args.map((arg) => follow(arg))]).map(([path, from, to]) => {
      if (isFollowed(from!) && path!.text.startsWith(from!.text))
        return { text: to!.text + path!.text.slice(from!.text.length) }
      return textOf(args[0]!).includes('/', 1) ? { text: UNKNOWN } : { text: anyIn(parentOf(path!)).text }
    })

  /** Lists that hold the entries of others. */
  function ofEntries({ name, args, method, steps }: LibraryCall): readonly PathText[] | undefined {
    const [entry, part, ...more] = steps
    const [first] = args
    if (name === 'enumerate' && first) return part === 1 ? follow(first, [entry!, ...more]) : undefined
    if (name === 'zip' && typeof part === 'number' && args[part]) return follow(args[part], [entry!, ...more])
    const map = name.startsWith('Object.') ? first : method?.owner
    const kind = /^(?:values|items|entries)$/.exec(method?.name ?? '')?.[0]
    if (!map || !kind) return undefined
    if (kind === 'values') return follow(map, [SOME, ...steps.slice(1)])
    return typeof part === 'number' ? follow(map, [part === 0 ? KEY : SOME, ...more]) : undefined
  }

  function ofFolder({ node, name, args, method, steps }: LibraryCall): readonly PathText[] | undefined {
    const part = steps[1]
    const [first] = args
    const hasOption = (option: RegExp) => option.test(textOf(node.lastChild!))
    if (isField(part)) return undefined
    if (LISTS_NAMES.test(name))
      return first && hasOption(/withFileTypes/) ? follow(first).map(anyIn) : one(`./${UNKNOWN}`)
    // "for folder, folders, files in os.walk(top)"
    if (first && LISTS_PATHS.test(name))
      return part === 1 || part === 2 ? one(`./${UNKNOWN}`) : follow(first).map(anyIn)
    if (first && GLOBS.test(name) && !hasOption(/\b(?:cwd|root_dir)\b/))
      return follow(first).map((path) => ({ text: withHome(path).text.replace(/[*?[{].*$/s, UNKNOWN) }))
    const isOwn = method && LISTS_OWN.test(method.name) && !GLOBS.test(name)
    return isOwn ? follow(method.owner).map(anyIn) : undefined
  }

  /** What is the same as the argument or the object, or one of its entries. */
  function ofSame({ name, args, method, steps }: LibraryCall): readonly PathText[] | undefined {
    const [first] = args
    if (first && UNCHANGED.test(name)) return follow(first, steps)
    if (first && PICKS.test(name) && args.length === 1) return follow(first, [EACH, ...steps])
    if (first && SPLITS.test(name) && steps.length === 1) {
      if (steps[0] !== 0) return follow(first).map(nameIn)
      return follow(first).map((path) => (name.endsWith('ext') ? anyIn(parentOf(path)) : parentOf(path)))
    }
    if (!method) return undefined
    if (KEEPS_VALUE.test(method.name)) {
      const start = method.name === 'slice' && first ? Number(textOf(first)) : 0
      return follow(method.owner, shifted(steps, Math.max(start || 0, 0))).map(withHome)
    }
    if (PICKS_OWN.test(method.name)) return follow(method.owner, [EACH, ...steps])
    if (steps.length === 0 || !/^(?:flatM|m)ap$/.test(method.name) || !first || !isFunction(first))
      return undefined
    const whole = returnsOf(first).flatMap((value) => follow(value, steps.slice(1)))
    return method.name === 'map' || whole.some(isFollowed)
      ? whole
      : returnsOf(first).flatMap((value) => follow(value, steps))
  }

  return (call: LibraryCall): readonly PathText[] | undefined => {
    if (TEMPORARY.test(call.name)) return one(join(place.temporary, UNKNOWN))
    const own = call.steps.length === 0 ? ofPath(call) : (ofEntries(call) ?? ofFolder(call))
    return own ?? ofSame(call)
  }
}
