import { parser as javascript } from '@lezer/javascript'
import { parser as python } from '@lezer/python'
import { names } from '../shell/word.ts'
import { calleeOf, type Node } from './bindings.ts'
import { type CodePlace, createPathValues, type PathValue } from './path-values.ts'

export type CodeLanguage = 'javascript' | 'typescript' | 'python'

export interface FileAct {
  /** "names" is for a path that any other function gets. */
  does: 'deletes' | 'moves' | 'writes' | 'reads' | 'searches' | 'names'
  /** The file, or the folder that it lies in when its name can't be followed. */
  path: string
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
      ['fs.rm fs.rmdir fs.unlink fs.remove fs.emptyDir rimraf rimraf.rimraf', ['deletes', 0]],
      ['os.remove os.unlink os.rmdir os.removedirs shutil.rmtree', ['deletes', 0]],
      ['fs.rename fs.move os.rename os.renames os.replace shutil.move', ['moves', 0, 1]],
      [
        'fs.writeFile fs.appendFile fs.createWriteStream fs.truncate fs.outputFile os.truncate',
        ['writes', 0],
      ],
      ['fs.symlink fs.link os.symlink os.link', ['writes', 1]],
      [
        'fs.copyFile fs.cp fs.copy shutil.copy shutil.copy2 shutil.copyfile shutil.copytree',
        ['reads', 0],
        ['writes', 1],
      ],
      ['fs.readFile fs.createReadStream', ['reads', 0]],
      // Without "Sync", as all names here.
      ['sqlite3.connect better-sqlite3 sqlite3.Database sqlite.Database bun:sqlite.Database', ['writes', 0]],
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
  rglob: 'searches',
  walk: 'searches',
}
/** The methods with which Python's libraries for tables, plots, pictures and documents write the file that is named first. */
const SAVES =
  /^(?:to_(?:csv|excel|json|parquet|feather|pickle|html|xml|markdown)|save(?:fig|txt|z)?|im(?:write|save)|write_(?:image|html))$/
const OPENS = /^(?:(?:io\.|codecs\.)?open|fs\.open)$/
const WRITES = /^["'][^"']*[wax+]/

/**
 * What JavaScript or Python code does with files, as far as their paths can be followed. With `from`, only the acts
 * behind that place of the text count.
 */
export function fileActsIn(text: string, language: CodeLanguage, place: CodePlace, from = 0): FileAct[] {
  const values = createPathValues(PARSERS[language].parse(text).topNode, text, place)
  const { calls, argsOf, memberOf, nameOf, valuesOf, placesOf, textOf } = values
  const entered = calls
    .filter((call) => /^(?:process|os)\.chdir$/.test(nameOf(calleeOf(call))))
    .flatMap((call) => argsOf(call).slice(0, 1))
    .flatMap((folder) => valuesOf(folder).flatMap((value) => placesOf(value, [place.cwd])))
  const folders = [place.cwd, ...entered]

  const modeOf = (call: Node, at: number) => {
    const mode = argsOf(call)[at] ?? call.getChild('ArgList')?.getChild('AssignOp')?.nextSibling
    return mode && WRITES.test(textOf(mode)) ? 'writes' : 'reads'
  }

  function actsOf(call: Node): [Does, readonly PathValue[]][] {
    const callee = calleeOf(call)
    const name = nameOf(callee)
    const args = argsOf(call)
    const given = (at: number) => (args[at] ? valuesOf(args[at]) : [])
    const known = FUNCTIONS.get(name)
    if (known)
      return known.flatMap(([does, ...places]) => places.map((at): [Does, PathValue[]] => [does, given(at)]))
    if (OPENS.test(name)) return [[modeOf(call, 1), given(0)]]
    const named: [Does, PathValue[]] = ['names', args.flatMap((arg) => valuesOf(arg))]
    if (callee.name !== 'MemberExpression') return [named]
    const method = memberOf(callee)
    if (language === 'python' && SAVES.test(method)) return [['writes', given(0)]]
    const does = method === 'open' ? modeOf(call, 0) : Object.hasOwn(METHODS, method) && METHODS[method]
    if (!does) return [named]
    const own = valuesOf(callee.firstChild!).filter(({ isPath }) => isPath)
    return own.length === 0 ? [] : [[does, does === 'moves' ? [...own, ...given(0)] : own]]
  }

  return calls
    .filter((call) => call.from >= from)
    .flatMap(actsOf)
    .flatMap(([does, paths]) =>
      paths.flatMap((value) => placesOf(value, folders).map((path): FileAct => ({ does, path }))),
    )
}
