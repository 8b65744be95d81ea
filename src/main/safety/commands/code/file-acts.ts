import { parser as javascript } from '@lezer/javascript'
import { parser as python } from '@lezer/python'
import { names } from '../shell/word.ts'
import { type CodePlace, GLOBS } from './library-calls.ts'
import type { LinkedFiles } from './linked-files.ts'
import { originsOf, pathsNamedIn } from './path-origins.ts'
import { isFollowed, type PathText, UNKNOWN } from './path-text.ts'
import { createPathValues, type PathValues } from './path-values.ts'
import { startedPrograms } from './started-programs.ts'
import { calleeOf, EACH, type Node } from './syntax.ts'

export type CodeLanguage = 'javascript' | 'typescript' | 'python'

export interface FileAct {
  /**
   * "searches" also reads what lies in the folders below. "starts" is for the folder in which a program runs, and "names"
   * for a path that any other function gets.
   */
  does: 'deletes' | 'moves' | 'writes' | 'reads' | 'lists' | 'searches' | 'names' | 'starts'
  path: string
  /**
   * Set when the path can't be followed to its end: it is then the folder that the file lies in, or only a place that it
   * may come from.
   */
  known?: 'folder' | 'origin'
  /** The command that the code starts in this folder. */
  line?: string
}

type Does = FileAct['does']

const PARSERS = {
  javascript: javascript.configure({ dialect: 'jsx' }),
  typescript: javascript.configure({ dialect: 'ts' }),
  python,
}

/** The functions by what they do with the files that their arguments name, counted from 0. */
const FUNCTIONS = new Map<string, [does: Does, ...at: number[]][]>(
  (
    [
      ['fs.rm fs.rmdir fs.unlink fs.remove fs.emptyDir rimraf rimraf.rimraf trash', ['deletes', 0]],
      ['os.remove os.unlink os.rmdir os.removedirs shutil.rmtree', ['deletes', 0]],
      ['pathlib.Path.unlink pathlib.Path.rmdir send2trash.send2trash', ['deletes', 0]],
      ['fs.rename fs.move os.rename os.renames os.replace shutil.move', ['moves', 0], ['writes', 1]],
      [
        'fs.writeFile fs.appendFile fs.createWriteStream fs.truncate fs.outputFile os.truncate',
        ['writes', 0],
      ],
      ['fs.symlink fs.link os.symlink os.link', ['writes', 1]],
      ['fs.copyFile fs.cp fs.copy shutil.copy shutil.copy2 shutil.copyfile', ['reads', 0], ['writes', 1]],
      ['shutil.copytree', ['reads', 0], ['searches', 0], ['writes', 1]],
      ['fs.readFile fs.createReadStream', ['reads', 0]],
      // Without "Sync", as all names here.
      ['sqlite3.connect better-sqlite3 sqlite3.Database sqlite.Database bun:sqlite.Database', ['writes', 0]],
      ['fs.readdir fs.opendir os.listdir os.scandir', ['lists', 0]],
      ['os.walk', ['searches', 0]],
    ] as [string, ...[Does, ...number[]][]][]
  ).flatMap(([list, ...acts]) => [...names(list)].map((name) => [name, acts] as const)),
)

/** The methods of Python's `Path`. */
const METHODS: Record<string, Does> = {
  unlink: 'deletes',
  rmdir: 'deletes',
  rename: 'moves',
  replace: 'moves',
  write_text: 'writes',
  write_bytes: 'writes',
  symlink_to: 'writes',
  read_text: 'reads',
  read_bytes: 'reads',
  iterdir: 'lists',
  glob: 'lists',
  rglob: 'searches',
  walk: 'searches',
}
/** The methods with which Python's libraries for tables, plots, pictures and documents write the file that is named first. */
const SAVES =
  /^(?:to_(?:csv|excel|json|parquet|feather|pickle|html|xml|markdown)|save(?:fig|txt|z)?|im(?:write|save)|write_(?:image|html))$/
const OPENS = /^(?:(?:io\.|codecs\.)?open|fs\.open)$/
const ORIGIN_STEPS_MAX = 20_000
/** They have other meanings for other objects. */
const IS_COMMON = /^(?:open|walk)$/
/** A pattern for files in the folders below. */
const DEEP_PATTERN = /\*\*|[*?\]][^"'`]*\//
const WRITES = /^["'][^"']*[wax+]/

interface Act {
  /** The file of the script in which the expression stands. */
  of: PathValues
  does: Does
  /** The expression that names the files. */
  node: Node
  values: readonly PathText[]
  /** The files are read, deleted or moved away, so it matters where they may be. */
  takes?: boolean
}

interface Reading {
  /** Only the acts behind this place of the text count. */
  from: number
  /** Whether it matters which folders are read when that can't be followed. */
  guardsReads: boolean
  /** Every path that the script names, in this code and in the files that it loads. */
  named(): readonly string[]
  linked: LinkedFiles
}

/** JavaScript or Python code that is judged by what it does with files, as far as their paths can be followed. */
export function createCode(text: string, language: CodeLanguage, place: CodePlace) {
  const code = createPathValues(PARSERS[language].parse(text).topNode, text, place)
  const search = { budget: { steps: ORIGIN_STEPS_MAX }, bases: new Map() }
  const { calls, argsOf, argumentsOf, memberOf, nameOf, placesOf, textOf, valuesOf } = code
  function actOn(node: Node | undefined, does: Does, { of = code, ...changes }: Partial<Act> = {}): Act[] {
    const takes = does !== 'writes' && does !== 'names'
    return node ? [{ of, does, node, values: of.valuesOf(node), takes, ...changes }] : []
  }

  const modeOf = (call: Node, at: number) => {
    const mode = argsOf(call)[at] ?? argumentsOf(call).find(({ key }) => key === 'mode')?.node
    return mode && WRITES.test(textOf(mode)) ? 'writes' : 'reads'
  }

  /** "files.forEach(fs.unlinkSync)" and "pool.submit(path.unlink)" */
  function passedActs(call: Node): Act[] {
    const args = argsOf(call)
    const callee = calleeOf(call)
    const lists = callee.name === 'MemberExpression' ? [callee.firstChild!, ...args] : args
    const methods = args.filter(
      (arg) => arg.name === 'MemberExpression' && METHODS[memberOf(arg)] === 'deletes' && !nameOf(arg),
    )
    const bound = language === 'python' ? methods.flatMap((arg) => actOn(arg.firstChild!, 'deletes')) : []
    const passed = args
      .filter((arg) => FUNCTIONS.get(nameOf(arg))?.[0]?.[0] === 'deletes')
      .flatMap((arg) =>
        lists.flatMap((list) =>
          list === arg ? [] : actOn(list, 'deletes', { values: valuesOf(list, [EACH]) }),
        ),
      )
    return [...bound, ...passed]
  }

  /** The methods of Python's `Path`. Other objects have some of them too. */
  function pathActs(call: Node, method: string, { linked }: Reading): Act[] | undefined {
    const owner = calleeOf(call).firstChild!
    const does = method === 'open' ? modeOf(call, 0) : Object.hasOwn(METHODS, method) && METHODS[method]
    const module = nameOf(owner)
    if (!does || (module && linked.exported(module, code).length === 0)) return undefined
    const [target, ...more] = argumentsOf(call)
    // A text's "replace" takes two arguments.
    if (does === 'moves' && (!target || more.length > 0 || target.key !== undefined)) return []
    const mayBePath = does === 'moves' ? !/^(?:Dict|Lambda)/.test(target!.node.name) : !IS_COMMON.test(method)
    const all = valuesOf(owner)
    const own = all.filter((value) => value.isPath || (mayBePath && !isFollowed(value)))
    if (own.length === 0 && (all.length > 0 || !mayBePath)) return []
    const isDeep = does === 'lists' && DEEP_PATTERN.test(textOf(call.getChild('ArgList')!))
    return [
      ...actOn(owner, isDeep ? 'searches' : does, { values: own }),
      ...(does === 'moves' ? actOn(target!.node, 'writes') : []),
    ]
  }

  function actsOf(call: Node, reading: Reading): Act[] {
    const callee = calleeOf(call)
    const name = nameOf(callee)
    const args = argsOf(call)
    const given = textOf(call.getChild('ArgList') ?? call)
    const known = FUNCTIONS.get(name)
    if (known)
      return known.flatMap(([does, ...places]) =>
        places.flatMap((at) =>
          actOn(args[at], /^(?:lists|reads)$/.test(does) && /\brecursive\b/.test(given) ? 'searches' : does),
        ),
      )
    if (OPENS.test(name)) return actOn(args[0], modeOf(call, 1))
    if (GLOBS.test(name))
      return actOn(call, DEEP_PATTERN.test(given) ? 'searches' : 'names', { values: valuesOf(call, [EACH]) })
    const method = callee.name === 'MemberExpression' ? memberOf(callee) : ''
    if (language === 'python' && SAVES.test(method)) return actOn(args[0], 'writes')
    return (
      (language === 'python' && pathActs(call, method, reading)) || [
        ...args.flatMap((arg) => actOn(arg, 'names')),
        ...passedActs(call),
        ...startedPrograms(call, code, reading.linked).flatMap(({ does, files }) =>
          does ? files.flatMap((file) => actOn(file.node, does, { of: file.code })) : [],
        ),
      ]
    )
  }

  /** A folder below one that is known only in part may be any of those there. */
  const isBelowAny = (does: Does, { text: path }: PathText) =>
    does === 'lists' ? path.includes(UNKNOWN) : does === 'reads' && /[\\/]/.test(path.split(UNKNOWN)[1] ?? '')

  const originPaths = (node: Node, of: PathValues, { named, linked }: Reading, isAny = false) => {
    const { paths, isOpen } = originsOf(node, of, { ...search, linked })
    return [...paths.flatMap(of.placesOf), ...(isOpen || isAny ? named() : [])]
  }

  function placesIn({ of, does, node, values, takes }: Act, reading: Reading): FileAct[] {
    const followed = values.flatMap((value) =>
      of.placesOf(value).map(
        (path): FileAct => ({
          does: isBelowAny(does, value) ? 'searches' : does,
          path,
          ...(value.text.includes(UNKNOWN) && { known: 'folder' }),
        }),
      ),
    )
    const removes = does === 'deletes' || does === 'moves'
    const isKnown = values.length > 0 && values.every(isFollowed)
    if (!takes || isKnown || !(removes || reading.guardsReads)) return followed
    return [
      ...followed,
      ...originPaths(node, of, reading, !removes).map(
        (path): FileAct => ({ does: removes ? does : 'searches', path, known: 'origin' }),
      ),
    ]
  }

  /** The programs that a call starts, each in every folder where it may run. */
  const programsIn = (call: Node, reading: Reading): FileAct[] =>
    startedPrograms(call, code, reading.linked).flatMap(({ line, folder }) => {
      const values = 'text' in folder ? [folder] : folder.code.valuesOf(folder.node)
      const paths =
        'text' in folder || values.every(isFollowed)
          ? values.flatMap(placesOf)
          : originPaths(folder.node, folder.code, reading)
      return [...new Set(paths)].map((path): FileAct => ({ does: 'starts', path, line }))
    })

  return {
    fileActs: (reading: Reading): FileAct[] =>
      calls
        .filter((call) => call.from >= reading.from)
        .flatMap((call) => [
          ...actsOf(call, reading).flatMap((act) => placesIn(act, reading)),
          ...programsIn(call, reading),
        ]),
    values: code,
    namedPaths: (): string[] => pathsNamedIn(code).flatMap(placesOf),
  }
}
