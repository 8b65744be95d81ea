import { basename, dirname } from 'node:path'
import type { Call } from '../context.ts'
import { within } from '../places/disk.ts'
import { writeTargets } from '../places/targets.ts'
import { names, quoteArg } from '../shell/word.ts'
import { globMatches } from '../walk/reach.ts'

/** Harmless modules. Every other one may start programs, use the network or change files. */
const MODULES = {
  python:
    names(`json re math cmath datetime time sys csv collections itertools functools statistics string textwrap random decimal
    fractions uuid hashlib base64 calendar operator typing pprint platform html unicodedata struct numpy pandas zoneinfo
    secrets bisect heapq copy enum difflib colorsys`),
  node: names('fs path url util assert crypto querystring string_decoder buffer'),
}
/** A file of data in the project or in one of its packages, which runs nothing. */
const PACKAGE_JSON = /^(?:\.\/|@?\w)(?!.*\.\.)[\w@./-]*\.json$/
/** Words that lead from harmless modules to all others, or that run text as code. Strings count too. */
const LEADS_OUT = {
  python:
    /(?<![\w"'])_\w|\b(?:os|io|posix|nt|eval|exec|compile|globals|locals|vars|getattr|setattr|delattr|builtins|modules|importlib|import_module|breakpoint|help|input|codecs|\w*pickle\w*|\w*sql\w*|ctypes\w*|f2py|distutils|system|popen|subprocess|inspect|attrgetter|methodcaller|get_type_hints|ForwardRef|singledispatch\w*|Formatter|update_wrapper|wraps)\b|\.\s*(?:meta_)?path\w*|\bimport\s.*\b(?:meta_)?path|\bquery\b(?!\(\s*["'][^"'@]*["']\s*\))/,
  node: /\b(?:eval|Function|constructor|globalThis|global|module|WebAssembly|Reflect|Proxy|fetch|WebSocket|EventSource|XMLHttpRequest|navigator|import|Deno|Bun|atob|child_process|cluster|dgram|dns|https?2?|inspector|net|os|repl|tls|vm|v8|worker_threads|setEngine)\b|\]\s*\(|\bprocess\b(?!\.(?:argv|version|versions|platform|arch|cwd|exit|stdout|uptime|memoryUsage|hrtime|title|pid)\b)|\brequire\b(?!\s*\(\s*["'`])|\[[^\]]*["'`][^\]]*[+$]|__\w+|\\[xu]/,
}
/** The only uses of node's "fs" that need no question. In inline code, it is also a global variable. */
const FILE_CALL =
  /(?:\brequire\(["'`](?:node:)?fs["'`]\)|\bfs)\.(?:readFile|writeFile|appendFile|exists|stat|access|mkdir)(?:Sync)?\(/g
const LOADS_FS = /\b(?:const|let|var) fs\s*=\s*require\(["'`](?:node:)?fs["'`]\)/
const WRITES = /\b(?:to_\w+|save\w*|dump|write\w*|append(?:File)\w*|mkdir\w*)\s*\(/

/** A text without escapes or variables. */
const LITERAL = String.raw`(?:"[^"\\\n]*"|'[^'\\\n]*'|\x60[^\x60\\\n$]*\x60)`
/** What opens the file that its first argument names. The modules for tables have further functions for that. */
const OPENS = {
  python: /\bopen\b/g,
  tables:
    /\b(?:open|read_\w+|load\w*|(?:from|to)file|genfromtxt|fromregex|memmap|save\w*|DataSource|Excel\w+|HDFStore|to_(?!(?:datetime|numeric|timedelta|dict|list|numpy|frame|period|timestamp|records)\b)\w+)\b/g,
  node: /\b(?:readFile|writeFile|appendFile|exists|stat|access|mkdir)(?:Sync)?\b/g,
}
const USES_TABLES = /\b(?:numpy|pandas)\b/
/** The rest of a call of python's "open" that only reads. */
const ONLY_READS =
  /^\s*(?:\)|,\s*(?:mode\s*=\s*)?["']r?[bt]?["']\s*[,)]|,\s*encoding\s*=\s*["'][\w-]+["']\s*\))/
/** What ruby, perl and PHP code may consist of. Their "open" and quotes can start programs. */
const PRINTING =
  names(`puts print p pp say printf echo join map each select size length sum max min reverse sort uniq chomp split uc lc ucfirst
  upcase downcase to_s to_i to_f times upto do end if unless else elsif for foreach while my next last and or not x eq ne lt gt then
  strlen count array implode explode json_encode str_repeat strtoupper strtolower RUBY_VERSION PHP_VERSION PHP_EOL phpversion time NR`)
const SUBSTITUTION = /\b(?:s|tr|y)\/[^/\n]*\/[^/\n]*\/[gimsxr]*|(?<![\w)])\/[^/\n]*\/[imsx]*/g

export const quoted = (code: string) =>
  [...code.matchAll(/(["'`])((?:(?!\1)[^\\\n]|\\.)*)\1/g)].map(([, , text]) => text!)

/** The texts that a variable stands for, as in "p = 'a.txt'"; none when it may also hold another one. */
function valuesIn(code: string, name: string): string[] {
  const set = new RegExp(
    String.raw`(?:^|[;\n])[ \t]*(?:(?:const|let|var) )?${name}\s*=\s*(${LITERAL})\s*(?=[;\n]|$)|\bfor (?:${name} in |\((?:const|let) ${name} of )[[(](${LITERAL}(?:,\s*${LITERAL})*)[\])]\s*[:)]`,
    'g',
  )
  const used = new RegExp(
    String.raw`(?<!def |function )\b(?:open|print|log|\w+(?:File|exists|stat|access|mkdir)(?:Sync)?)\(\s*${name}\s*(?=[,)])|\bf["'][^"'\n]*\{${name}\}|\$\{${name}\}`,
    'g',
  )
  const rest = code.replace(set, '').replace(used, '')
  return new RegExp(String.raw`\b${name}\b`).test(rest)
    ? []
    : [...code.matchAll(set)].flatMap(([, value, list]) => quoted(value ?? list!))
}

/** The files that inline code opens; null when one of them is known only at run time. */
function openedFiles(code: string, language: 'python' | 'node'): { files: string[]; writes: boolean } | null {
  const usesTables = language === 'python' && USES_TABLES.test(code)
  const files: string[] = []
  let writes = WRITES.test(code)
  for (const { 0: name, index } of code.matchAll(OPENS[usesTables ? 'tables' : language])) {
    const call = code.slice(index + name.length)
    const [start, literal, variable] =
      new RegExp(String.raw`^\s*\(\s*(?:(${LITERAL})|([a-z_]\w*)|0)?\s*(?=[,)])`, 'i').exec(call) ?? []
    if (start === undefined) return null
    const named = literal ? quoted(literal) : variable ? valuesIn(code, variable) : []
    if (variable && named.length === 0) return null
    files.push(...named)
    if (name === 'open' && !ONLY_READS.test(call.slice(start.length))) writes = true
  }
  return { files, writes }
}

function importsOnly(modules: ReadonlySet<string>, code: string, isPython: boolean): boolean {
  const found = isPython
    ? [...code.matchAll(/\b(?:from\s+([\w.]+)\s+)?import\s+([\w., ]+)/g)].flatMap(([, from, list = '']) =>
        from ? [from] : list.split(',').map((each) => each.trim().split(/\s+/)[0]!),
      )
    : [...code.matchAll(/\brequire\s*\(\s*(?:["'`](?:node:)?([^"'`]*)["'`]\s*\))?/g)].map(
        ([, name = '']) => name,
      )
  return found.every((name) => modules.has(name) || (!isPython && PACKAGE_JSON.test(name)))
}

/** Whether the line has written what python may load in place of its own modules. It looks in the shell's folder first. */
function replacesModules({ context: { disk }, state: { cwd } }: Call): boolean {
  const folder = disk.realTarget(cwd) ?? cwd
  return disk
    .written()
    .some(
      (path) =>
        within(path, folder) ||
        basename(path) === '__init__.py' ||
        (dirname(path) === folder && (path.endsWith('.py') || MODULES.python.has(basename(path)))),
    )
}

/**
 * Whether perl and ruby may start a program for one of the arguments, as they do for a file that is named "id|". A
 * repository can hold such a file, which a glob matches.
 */
export const mayOpenProgram = (call: Call, args: readonly string[]): boolean =>
  args.some((arg) => /[|<>]/.test(arg)) ||
  call.rawArgs.some((word) => word.globs && /[|<>]|^$/.test(globMatches(word, call)?.join('\n') ?? ''))

/** Whether inline code only computes, reads and writes new files. Anything that is not known to do so is asked about. */
export function isHarmlessCode(at: number, call: Call): boolean {
  const [code = '', ...scriptArgs] = call.args.slice(at)
  // With "-i" it would replace the files that follow.
  const isPlain =
    call.args.slice(0, at).every((arg) => /^-[nplaweEcuBOsI]+$|^--(?:eval|print)$/.test(arg)) &&
    !mayOpenProgram(call, scriptArgs)
  if (!isPlain) return false
  const language = /^(?:python|pypy)/.test(call.name)
    ? 'python'
    : /^node/.test(call.name)
      ? 'node'
      : undefined
  if (!language) {
    const bare = code.replace(SUBSTITUTION, '').replace(/"[^"`#@$\\|]*"|'[^'`|]*'/g, '')
    const words = bare.match(/(?<![$@%\w])[a-z_]\w*/gi) ?? []
    return (
      !/[`"'<>|&]|%[xqw]|\(\?\??\{|[@$]\{/.test(bare + code.match(SUBSTITUTION)) &&
      !/\bdo\s*["'(]|\b_?ENV\b|\b_SERVER\b|\bGLOBALS\b/.test(code) &&
      words.every((word) => PRINTING.has(word))
    )
  }
  if (LEADS_OUT[language].test(code) || !importsOnly(MODULES[language], code, language === 'python'))
    return false
  if (language === 'python' && replacesModules(call)) return false
  if (/\w:\/\//.test(code) || /\bfs\b/.test(code.replace(LOADS_FS, '').replace(FILE_CALL, '('))) return false
  const opened = openedFiles(code, language)
  if (!opened) return false
  const { files, writes } = opened
  if (files.length > 0 && call.script(`cat ${files.map(quoteArg).join(' ')}`).verdict !== 'allow')
    return false
  if (!writes) return true
  // A module for tables has more ways to write, so any of the strings may be the file.
  const isRead = (text: string) => /^[rwabt+]{1,3}$|^utf-?8$|[\s{}%]|^$/i.test(text)
  const written = USES_TABLES.test(code) ? quoted(code).filter((text) => !isRead(text)) : files
  return !call.context.readOnly && !call.state.cwdUnknown && writeTargets(written, call).verdict === 'allow'
}
