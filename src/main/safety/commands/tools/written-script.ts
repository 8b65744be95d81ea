import { dirname, extname, join, relative } from 'node:path'
import { listWords } from '../../../../shared/util/words.ts'
import { type CodeLanguage, createCode, type FileAct } from '../code/file-acts.ts'
import { linkFiles, MODULE_ENDINGS } from '../code/linked-files.ts'
import { UNKNOWN } from '../code/path-text.ts'
import type { Call, PolicyState, Setting, Where } from '../context.ts'
import { within } from '../places/disk.ts'
import { literalPlace, resolvePath } from '../places/place.ts'
import { simpleCommand } from '../shell/parse.ts'
import { plainWord, quoteArg, type ShellWord } from '../shell/word.ts'
import { allow, ask, type Verdict, worst } from '../verdict.ts'
import { blockedRefusal, blockedTouch } from '../walk/reach.ts'
import { createDataSources } from './data-sources.ts'

const FILES_MAX = 30
/** Reading more would hold up the main thread. */
const CODE_MAX_CHARS = 100_000
const LOADED =
  /\b(?:from|require\s*\(|import\s*\(?)\s*["'](\.{1,2}\/[^"'\n]+)["']|^\s*(?:from\s+\.?([\w.]+)\s+import|import\s+([\w., \t]+))/gm

/** Undefined for a language whose scripts are judged by the commands that they name. */
export function codeLanguageOf(interpreter: string, file = ''): CodeLanguage | undefined {
  const ending = extname(file)
  if (/^\.[cm]?tsx?$/.test(ending)) return 'typescript'
  if (/^\.[cm]?jsx?$/.test(ending) || /^(?:node|bun|deno|tsx|ts-node)[\d.]*$/.test(interpreter))
    return 'javascript'
  return ending === '.py' || /^py/.test(interpreter) ? 'python' : undefined
}

interface Code {
  text: string
  language: CodeLanguage
  /** The script's path. */
  file: string
  /** What the script is given. */
  args?: readonly ShellWord[]
  /** Only what stands behind this place of the text is judged. */
  from?: number
}

type CodeWhere = Where & Partial<Pick<Call, 'prefix' | 'commands' | 'index'>>

/** The path that an argument names, or the argument itself. */
function givenText({ value, dynamic }: ShellWord, where: CodeWhere): string {
  const path = /^[~$]/.test(value) ? resolvePath(value, where) : !dynamic && value
  if (path || path === '') return path
  // What stands in front of a variable tells the folder, as in "albums/$name".
  const [known = ''] = value.split('$', 1)
  return (known.startsWith('~') ? (resolvePath(known, where) ?? '') : known) + UNKNOWN
}

function parseCode({ text, language, file, args = [] }: Code, where: CodeWhere) {
  const { context, state } = where
  const sources = createDataSources(where, (path, script) => {
    const known = codeLanguageOf('', path)
    return known && parseCode({ text: script, language: known, file: path }, where).namedPaths()
  })
  return createCode(text, language, {
    file,
    args: args.map((arg) => givenText(arg, where)),
    cwd: state.cwdUnknown ? UNKNOWN : state.cwd,
    home: context.home,
    temporary: context.fullEnv.TMPDIR || context.tempRoots[0] || '/tmp',
    ...sources,
    variable: (name) => where.prefix?.get(name) ?? context.fullEnv[name],
  })
}

/** The folder of the user that a path leads to or lies in, if it exists. A server's route "/pictures" looks like a path too. */
function folderOfUser(path: string, { home, disk }: Setting): string | undefined {
  if (!within(home, path)) return undefined
  const folder = disk.isFolder(path) ? path : dirname(path)
  return disk.isFolder(folder) && (folder !== home || disk.exists(path)) ? folder : undefined
}

/**
 * Asks before code deletes, moves or writes files outside the task's folder, also when only the folders are known that
 * their paths may come from. What it reads is judged as for "cat" and "find". All `codes` belong to one script.
 */
export function judgeCode(
  codes: readonly Code[],
  where: CodeWhere,
  judgeLine: (line: string, state?: Partial<PolicyState>) => Verdict,
): Verdict {
  const { context } = where
  const { budget, home } = context
  const parsed = codes
    .filter(({ text }) => text.length <= CODE_MAX_CHARS)
    .map((code) => ({ ...parseCode(code, where), from: code.from ?? 0 }))
  let named: string[] | undefined
  const reading = {
    guardsReads: context.blocked.length > 0,
    linked: linkFiles(parsed.map(({ values }) => values)),
    named: () =>
      (named ??= parsed
        .flatMap((code) => code.namedPaths())
        .flatMap((path) => (path === home ? [] : (folderOfUser(path, context) ?? [])))),
  }
  const all = parsed.flatMap(({ fileActs, from }) => fileActs({ ...reading, from }))
  const acts = [
    ...new Map(all.map((act) => [`${act.does} ${act.known} ${act.path} ${act.line}`, act])).values(),
  ]
  const shown = (path: string) => path.replace(home, '~')
  const isOutside = (path: string) => literalPlace(path, context) === 'outside'
  const place = context.sourcePath === undefined ? 'this folder' : "this task's folder"
  const wordsLeft = budget.words

  /** The folder of the user that holds a file of which the path can't be followed to its end. */
  const folderOf = ({ path, known }: FileAct) =>
    known === 'origin' || (known && path !== home) ? folderOfUser(path, context) : undefined

  /** A program that runs in the task's folder is judged by what the code names. */
  function judgeStart({ path, line = '' }: FileAct): Verdict {
    const folder = folderOfUser(path, context)
    if (!folder || !isOutside(folder)) return allow()
    const found = judgeLine(`cd ${quoteArg(folder)} && ${line}`, {
      project: true,
      scriptFolder: context.workspace,
    })
    return found.verdict === 'allow' || found.blocked
      ? found
      : ask(`runs code that ${found.reason}, maybe in ${shown(folder)}`)
  }

  function judgeAct(act: FileAct): Verdict {
    const { does, path, known } = act
    // A long script reads many files.
    budget.words = wordsLeft
    if (does === 'starts') return judgeStart(act)
    if (does === 'reads') return judgeLine(`cat ${quoteArg(path)}`)
    if (does === 'searches')
      return known === 'origin' && !folderOf(act) ? allow() : judgeLine(`find ${quoteArg(path)}`)
    const touched = blockedTouch(simpleCommand([plainWord('cat'), plainWord(path)]), where)
    if (touched) return blockedRefusal(touched)
    const isJudgedByFolder =
      /^(?:names|lists)$/.test(does) || known === 'origin' || (does !== 'writes' && folderOf(act))
    return !isJudgedByFolder && isOutside(path)
      ? ask(`runs code that ${does} ${path}, outside ${place}`)
      : allow()
  }

  function judgeFolders(does: FileAct['does']): Verdict {
    const folders = acts.flatMap((act) => (act.does === does ? (folderOf(act) ?? []) : []))
    const named = [...new Set(folders)].filter(isOutside).map((path) => shown(path))
    return named.length > 0
      ? ask(`runs code that ${does} files, maybe in ${listWords(named, 'or')}`)
      : allow()
  }

  // The first question is shown, and a deletion matters most.
  const inOrder = (['deletes', 'moves'] as const).flatMap((does) => [
    ...acts.filter((act) => act.does === does).map(judgeAct),
    judgeFolders(does),
  ])
  const others = acts.filter(({ does }) => !/^(?:deletes|moves)$/.test(does)).map(judgeAct)
  budget.words = wordsLeft
  return worst(allow(), ...inOrder, ...others)
}

/** The variable part of a command in a template string, such as `${out}/old`. */
const FILLED_IN = String.raw`["']?\$\{[^}\x60]*\}[^\s\x60&|;]*["']?`
const STARTED = String.raw`(?<=\b(?:subprocess\.\w+|(?:exec(?:File)?|spawn)Sync)\(\s*`
const FOLLOWED_COMMANDS = [
  String.raw`\x60)(?:rm (?:-\w+ )*${FILLED_IN}(?=\x60| &&)|cd ${FILLED_IN} && )`,
  String.raw`\x60git )-C ${FILLED_IN} `,
  String.raw`\x60)git clone (?![^\x60]*::)[^\x60&|;]*\$\{[^\x60&|;]*(?=\x60| &&)`,
  String.raw`\[?)(["'])rm\1,\s*\[?\s*(?:(["'])-\w+\2,\s*)+(?=[^\s"'\x60])`,
].map((pattern) => new RegExp(STARTED + pattern, 'g'))

/**
 * The text of a script without the parts of commands for which `judgeCode` follows the variables, as in
 * `subprocess.run(["rm", "-r", folder])`.
 */
export const withoutFollowedCommands = (text: string) =>
  FOLLOWED_COMMANDS.reduce((rest, pattern) => rest.replace(pattern, ''), text)

function filesLoadedBy(text: string, folder: string, { context: { disk, workspace } }: Call): string[] {
  const modules = [...text.matchAll(LOADED)].flatMap(
    // "import a, b.c as d"
    ([, path, from, list = '']) =>
      path ?? (from ?? list).split(',').map((name) => name.trim().split(/\s/)[0]!.replaceAll('.', '/')),
  )
  // "python3 -m app.main" finds its modules from the folder in which the shell stands.
  const folders = [folder]
  while (within(workspace, dirname(folders.at(-1)!))) folders.push(dirname(folders.at(-1)!))
  return modules.flatMap((module) => {
    const isPath = module.startsWith('.')
    const endings = MODULE_ENDINGS.filter((ending) => isPath || ending.endsWith('.py'))
    const files = (isPath ? [folder] : folders).flatMap((each) =>
      endings.map((ending) => join(each, module) + ending),
    )
    return files.find((file) => disk.exists(file) && !disk.isFolder(file)) ?? []
  })
}

/** Whether Jarn has written the file, and not the user. */
export function isOwnScript(path: string, { context }: Call): boolean {
  const { sourcePath, workspace, disk, ownFiles } = context
  if (sourcePath === undefined) return ownFiles.has(path)
  const root = disk.realTarget(workspace) ?? workspace
  return !sourcePath || disk.read(path) !== disk.read(join(sourcePath, relative(root, path)))
}

/**
 * Judges a script of another language than the shell's that Jarn has written itself, with the files that it loads. Such a
 * script needs no question while it stays in the task's folder, or in the one where the user's shell stands.
 */
export function writtenScript(file: string, interpreter: string, given: Call): Verdict {
  const { context, state } = given
  const { disk } = context
  const workspace = context.sourcePath === undefined ? state.cwd : context.workspace
  const call = { ...given, context: { ...context, workspace } }
  const first = resolvePath(file, call)
  if (!first) return allow()
  const seen = new Set<string>()
  const ahead = [disk.realTarget(first) ?? first]
  const codes: Code[] = []
  const own = file === given.original ? given.rawArgs : given.rawArgs.slice(given.args.indexOf(file) + 1)
  const args = given.fedArgs ? [...own, { ...plainWord(''), dynamic: true }] : own
  while (ahead.length > 0 && seen.size < FILES_MAX) {
    const path = ahead.shift()!
    const text = seen.has(path) ? undefined : disk.read(path)
    seen.add(path)
    if (text === undefined || !isOwnScript(path, given)) continue
    const blocked = blockedTouch(simpleCommand([plainWord(call.name), plainWord(text)]), call)
    if (blocked) return blockedRefusal(blocked)
    const language = codeLanguageOf(interpreter, path)
    if (language) codes.push({ text, language, file: path, args })
    ahead.push(...filesLoadedBy(text, dirname(path), call))
  }
  return judgeCode(codes, call, (line, changes = { project: false }) => call.script(line, changes))
}
