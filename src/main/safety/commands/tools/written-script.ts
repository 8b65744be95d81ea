import { dirname, join, relative } from 'node:path'
import type { Call } from '../context.ts'
import { placeOf, resolvePath } from '../places/place.ts'
import { simpleCommand } from '../shell/parse.ts'
import { plainWord } from '../shell/word.ts'
import { allow, ask, type Verdict, worst } from '../verdict.ts'
import { blockedRefusal, blockedTouch } from '../walk/reach.ts'

const FILES_MAX = 30
const HOME =
  /\b(?:expanduser|homedir|userInfo|getpwuid|getpwnam)\b|\bPath\.home\b|\b(?:HOME|USERPROFILE|HOMEPATH|HOMEDRIVE)\b/
const STRING = /(["'`])((?:(?!\1)[^\\\n]|\\.)*)\1/g
/** Strings that follow each other are parts of one path, as in `join(__dirname, '..', 'data')`. */
const STRINGS = new RegExp(`${STRING.source}(?:\\s*[,/+]\\s*(["'\`])(?:(?!\\3)[^\\\\\\n]|\\\\.)*\\3)*`, 'g')
/** A web application's addresses begin with a slash too. */
const SYSTEM_PATH =
  /^(?:\/(?:Users|home|Volumes|etc|private|var|opt|Library|System|Applications|root|mnt|media)\/[^/]|[A-Za-z]:[\\/])/
const PROGRAM_PATH = /^\/(?:opt\/homebrew|usr\/local)\/(?:s?bin|opt)\//
const DELETES =
  /\b(?:unlink|rm|rmdir|rmtree|remove|removedirs|rimraf|del|trash|move|rename|replace)(?:Sync)?\s*\(/
/** What a path can be made of that the text does not show. */
const HIDES_PATH =
  /\b(?:fromCharCode|fromCodePoint|atob|b64decode|unhexlify|fromhex|chr)\s*\(|\bmap\s*\(\s*chr\b|["'](?:base64|hex|rot13)["']|\bprocess\.env\b|\bos\.environ\b|\bgetenv\b/
const RUNS_TEXT =
  /(?<![.\w])(?:eval|execfile|__import__|Function|runIn\w*Context)\s*\((?!\s*["'`])|(?<![.\w])exec\s*\(\s*(?:compile|\w+\.(?:decode|read)|b64)/
const LOADED =
  /\b(?:from|require\s*\(|import\s*\(?)\s*["'](\.{1,2}\/[^"'\n]+)["']|^\s*(?:from\s+\.?([\w.]+)\s+import|import\s+([\w.]+))/gm

const stringsIn = (text: string) => [...text.matchAll(STRING)].map(([, , inner]) => inner!)

/** What in the script leads out of the task's folder; empty when nothing does. */
function wayOut(text: string, folder: string, call: Call): string {
  const inFolder = { ...call, state: { ...call.state, cwd: folder, cwdUnknown: false } }
  const isOutside = (path: string) => /^(?:outside|unknown)$/.test(placeOf(path, inFolder))
  const paths = [...text.matchAll(STRINGS)].map(([all]) => stringsIn(all).join('/'))
  const path = paths.find((each) =>
    SYSTEM_PATH.test(each)
      ? !PROGRAM_PATH.test(each) && isOutside(each)
      : /^\.\.(?:\/|$)/.test(each) && !/[*?${}]/.test(each) && isOutside(each),
  )
  if (path) return path
  const [home = ''] = HOME.exec(text) ?? []
  if (home) return home
  const [hidden = ''] = (DELETES.test(text) && HIDES_PATH.exec(text)) || (RUNS_TEXT.exec(text) ?? [])
  return hidden.trim()
}

/** The blocked folder whose path the script puts together, as in `home / "Documents" / "Private"`. */
function blockedByParts(text: string, { context: { blocked, home } }: Call): string | undefined {
  if (!HOME.test(text)) return undefined
  const parts = new Set(stringsIn(text).flatMap((each) => each.toLowerCase().split(/[\\/]/)))
  return blocked.find((folder) => {
    const names = relative(home, folder).toLowerCase().split(/[\\/]/)
    return names[0] !== '..' && names.every((name) => parts.has(name))
  })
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
export function writtenScript(file: string, given: Call): Verdict {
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
    const folder = dirname(path)
    const blocked =
      blockedTouch(simpleCommand([plainWord(call.name), plainWord(text)]), call) || blockedByParts(text, call)
    if (blocked) return blockedRefusal(blocked)
    const way = wayOut(text, folder, call)
    const place = context.sourcePath === undefined ? 'this folder' : "this task's folder"
    if (way) verdict = worst(verdict, ask(`runs a script of its own that may leave ${place} (${way})`))
    ahead.push(...filesLoadedBy(text, folder, call))
  }
  return verdict
}
