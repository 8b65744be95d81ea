import type { Call } from '../context.ts'
import { writeTargets } from '../places/targets.ts'
import { names } from '../shell/word.ts'

/** Harmless modules. Every other one may start programs, use the network or change files. */
const MODULES = {
  python:
    names(`json re math cmath datetime time sys csv collections itertools functools statistics string textwrap random decimal
    fractions uuid hashlib base64 calendar operator typing pprint platform html unicodedata struct numpy pandas zoneinfo
    secrets bisect heapq copy dataclasses enum difflib colorsys`),
  node: names('fs path url util assert crypto querystring string_decoder buffer'),
}
/** A file of data in the project or in one of its packages, which runs nothing. */
const PACKAGE_JSON = /^(?:\.\/|@?\w)(?!.*\.\.)[\w@./-]*\.json$/
/** Words that lead from harmless modules to all others, or that run text as code. Strings count too. */
const LEADS_OUT = {
  python:
    /(?<![\w"'])_\w|\b(?:os|io|posix|nt|eval|exec|compile|globals|locals|vars|getattr|setattr|delattr|builtins|modules|importlib|import_module|breakpoint|help|input|codecs|\w*pickle\w*|\w*sql\w*|ctypes\w*|f2py|distutils|system|popen)\b/,
  node: /\b(?:eval|Function|constructor|globalThis|global|module|WebAssembly|Reflect|Proxy|fetch|WebSocket|EventSource|XMLHttpRequest|navigator|import|Deno|Bun|atob|child_process|cluster|dgram|dns|https?2?|inspector|net|os|repl|tls|vm|v8|worker_threads)\b|\]\s*\(|\bprocess\b(?!\.(?:argv|version|versions|platform|arch|cwd|exit|stdout|uptime|memoryUsage|hrtime|title|pid)\b)|\brequire\b(?!\s*\(\s*["'`])|\[[^\]]*["'`][^\]]*[+$]|__\w+|\\[xu]/,
}
/** The only uses of node's "fs" that need no question. In inline code, it is also a global variable. */
const FILE_CALL =
  /(?:\brequire\(["'`](?:node:)?fs["'`]\)|\bfs)\.(?:readFile|writeFile|appendFile|exists|stat|access|mkdir)(?:Sync)?\(/g
const WRITES =
  /\b(?:to_\w+|save\w*|dump|write\w*|append(?:File)\w*|mkdir\w*)\s*\(|\bopen\s*\([^;\n]*,\s*(?:mode\s*=\s*)?["'][rbt]*[wax+]/
/** What ruby, perl and PHP code may consist of. Their "open" and quotes can start programs. */
const PRINTING =
  names(`puts print p pp say printf echo join map each select size length sum max min reverse sort uniq chomp split uc lc ucfirst
  upcase downcase to_s to_i to_f times upto do end if unless else elsif for foreach while my next last and or not x eq ne lt gt then
  strlen count array implode explode json_encode str_repeat strtoupper strtolower RUBY_VERSION PHP_VERSION PHP_EOL phpversion time NR`)
const SUBSTITUTION = /\b(?:s|tr|y)\/[^/\n]*\/[^/\n]*\/[gimsxr]*|(?<![\w)])\/[^/\n]*\/[imsx]*/g

const quoted = (code: string) =>
  [...code.matchAll(/(["'`])((?:(?!\1)[^\\\n]|\\.)*)\1/g)].map(([, , text]) => text!)

function importsOnly(modules: ReadonlySet<string>, code: string, isPython: boolean): boolean {
  const found = isPython
    ? [...code.matchAll(/\b(?:from\s+([\w.]+)\s+)?import\s+([\w., ]+)/g)].flatMap(([, from, list = '']) =>
        from ? [from] : list.split(',').map((each) => each.trim().split(/\s+/)[0]!),
      )
    : [...code.matchAll(/\brequire\s*\(\s*["'`](?:node:)?([^"'`]*)/g)].map(([, name]) => name!)
  return found.every((name) => modules.has(name) || (!isPython && PACKAGE_JSON.test(name)))
}

/** Whether inline code only computes, reads and writes new files. Anything that is not known to do so is asked about. */
export function isHarmlessCode(at: number, call: Call): boolean {
  const [code = '', ...scriptArgs] = call.args.slice(at)
  // With "-i" it would replace the files that follow, and perl starts the program that an argument such as "id|" names.
  const isPlain =
    call.args.slice(0, at).every((arg) => /^-[nplaweEcuBOsI]+$|^--(?:eval|print)$/.test(arg)) &&
    !scriptArgs.some((arg) => /[|<>]/.test(arg))
  if (!isPlain) return false
  const language = /^(?:python|pypy)/.test(call.name)
    ? 'python'
    : /^node/.test(call.name)
      ? 'node'
      : undefined
  const strings = quoted(code)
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
  if (/\w:\/\//.test(code) || /\bfs\b/.test(code.replace(FILE_CALL, '('))) return false
  if (!WRITES.test(code)) return true
  // Any of the strings may be the file that is written.
  const isRead = (text: string) => /^[rwabt+]{1,3}$|^utf-?8$|[\s{}%]|^$/i.test(text)
  return (
    !call.context.readOnly &&
    !call.state.cwdUnknown &&
    strings.length > 0 &&
    writeTargets(
      strings.filter((text) => !isRead(text)),
      call,
    ).verdict === 'allow'
  )
}
