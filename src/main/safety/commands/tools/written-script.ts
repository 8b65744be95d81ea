import { dirname, extname, join, relative } from 'node:path'
import { type CodeLanguage, fileActsIn } from '../code/file-acts.ts'
import { UNKNOWN } from '../code/path-values.ts'
import type { Call, Where } from '../context.ts'
import { literalPlace, resolvePath } from '../places/place.ts'
import { simpleCommand } from '../shell/parse.ts'
import { plainWord, quoteArg } from '../shell/word.ts'
import { allow, ask, type Verdict, worst } from '../verdict.ts'
import { blockedRefusal, blockedTouch } from '../walk/reach.ts'

const FILES_MAX = 30
/** Reading more would hold up the main thread. */
const CODE_MAX_CHARS = 100_000
const LOADED =
  /\b(?:from|require\s*\(|import\s*\(?)\s*["'](\.{1,2}\/[^"'\n]+)["']|^\s*(?:from\s+\.?([\w.]+)\s+import|import\s+([\w.]+))/gm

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
  /** Only what stands behind this place of the text is judged. */
  from?: number
}

/** Asks before code deletes, moves or writes files outside the task's folder. What it reads is judged as for "cat". */
export function judgeCode(
  { text, language, file, from }: Code,
  where: Where & Partial<Pick<Call, 'prefix'>>,
  judgeLine: (line: string) => Verdict,
): Verdict {
  const { context, state } = where
  if (text.length > CODE_MAX_CHARS) return allow()
  const place = {
    file,
    cwd: state.cwdUnknown ? UNKNOWN : state.cwd,
    home: context.home,
    temporary: context.fullEnv.TMPDIR || context.tempRoots[0] || '/tmp',
    variable: (name: string) => where.prefix?.get(name) ?? context.fullEnv[name],
  }
  const acts = new Map(fileActsIn(text, language, place, from).map((act) => [`${act.does} ${act.path}`, act]))
  const folder = context.sourcePath === undefined ? 'this folder' : "this task's folder"
  const { budget } = context
  const wordsLeft = budget.words
  const verdicts = [...acts.values()].map(({ does, path }) => {
    // A long script reads many files.
    budget.words = wordsLeft
    if (does === 'reads') return judgeLine(`cat ${quoteArg(path)}`)
    if (does === 'searches') return judgeLine(`find ${quoteArg(path)}`)
    const touched = blockedTouch(simpleCommand([plainWord('cat'), plainWord(path)]), where)
    if (touched) return blockedRefusal(touched)
    return does !== 'names' && literalPlace(path, context) === 'outside'
      ? ask(`runs code that ${does} ${path}, outside ${folder}`)
      : allow()
  })
  budget.words = wordsLeft
  return worst(allow(), ...verdicts)
}

function filesLoadedBy(text: string, folder: string, { context: { disk } }: Call): string[] {
  const endings = ['', '.js', '.mjs', '.cjs', '.ts', '/index.js', '/index.ts', '.py', '/__init__.py']
  return [...text.matchAll(LOADED)].flatMap(([, path, from, module]) => {
    const base = join(folder, path ?? (from ?? module ?? '').replaceAll('.', '/'))
    return (
      endings.map((ending) => base + ending).find((file) => disk.exists(file) && !disk.isFolder(file)) ?? []
    )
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
  let verdict = allow()
  while (ahead.length > 0 && seen.size < FILES_MAX) {
    const path = ahead.shift()!
    const text = seen.has(path) ? undefined : disk.read(path)
    seen.add(path)
    if (text === undefined || !isOwnScript(path, given)) continue
    const blocked = blockedTouch(simpleCommand([plainWord(call.name), plainWord(text)]), call)
    if (blocked) return blockedRefusal(blocked)
    const language = codeLanguageOf(interpreter, path)
    if (language)
      verdict = worst(
        verdict,
        judgeCode({ text, language, file: path }, call, (line) => call.script(line, { project: false })),
      )
    ahead.push(...filesLoadedBy(text, dirname(path), call))
  }
  return verdict
}
