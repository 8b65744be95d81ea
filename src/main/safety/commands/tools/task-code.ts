import { join } from 'node:path'
import type { Call } from '../context.ts'
import { plainWord } from '../shell/word.ts'
import { allow, type Verdict } from '../verdict.ts'
import { sqlIn } from '../walk/prose.ts'
import { mayOpenProgram, quoted } from './inline-code.ts'
import { staysInside } from './table.ts'
import { namesOnlyOwnServers } from './unknown-program.ts'
import { codeLanguageOf, judgeCode } from './written-script.ts'

const STARTS_PROGRAMS =
  /\b(?:subprocess|os\.(?:system|popen|exec\w+|spawn\w+)|child_process|execSync|spawnSync|execFile)\b/
const USES_NETWORK =
  /\b(?:urllib|requests|httpx|aiohttp|http\.client|socket|ftplib|smtplib|r?net\/\w+|Net::\w+|open-uri|URI\.open|HTTP::\w+|LWP|IO::Socket|TCPSocket|fsockopen|curl_\w+)\b|\b(?:fetch|mail) *\(/i
/** In a language that isn't parsed: what starts programs, runs text as code, or leads out of the folder. */
const LEADS_OUT =
  /`|%x\W|\b(?:system|exec|spawn|popen\w*|proc_open|passthru|shell_exec|qx|Open3|fork|eval|\w+_eval|execute|syscall|dlopen|Fiddle|kill|home|chdir|getenv|expand_path|getpw\w*|HOME)\b|\bENV\b|\b_(?:ENV|SERVER)\b/
const NAMES_PATH = /^(?:~|\/.|\.\.(?:\/|$))|\/\.\.(?:\/|$)/
const PLAIN_OPTION = /^-(?:[nplaweEcuBOsir0]+|r[\w/-]+|M[\w:]+|F[\\\w,;:|+*.\s-]{1,8})$/

/** As the other choice of 'getenv("DATABASE_URL", "sqlite:///a.db")', it may be a server all the same. */
const OPENS_FILE =
  /\bsqlite3\.connect\b|(?<!(?:,|\bor|\|\||\?\?)\s*)["'](?:(?:better-sqlite3|sqlite3|(?:node|bun):sqlite)["']|sqlite:\/\/\/\w)/
const OPENS_SERVER = /\b(?:psycopg\w*|\w*mysql\w*|asyncpg|pyodbc|django|mssql|postgres\w*)\b|["']pg["']/i

/** The files of SQLite that a task may open are its own: `judgeCode` asks about any other. */
export const usesOwnDatabase = (text: string, { context }: Call): boolean =>
  context.sourcePath !== undefined && OPENS_FILE.test(text) && !OPENS_SERVER.test(text)

/**
 * Judges code that a task brings along in a command, such as "ruby -e", by the places that it changes. `options` stand in
 * front of the code, and `given` behind it. Undefined for code that needs a question.
 */
export function taskCode(
  code: string,
  { options, given }: { options: readonly string[]; given: readonly string[] },
  call: Call,
): Verdict | undefined {
  const { context, name, prose, state } = call
  if (context.sourcePath === undefined || context.readOnly) return undefined
  // Code may follow its option in the same word. An option such as "-r file" loads further code.
  if (code.startsWith('-') || staysInside(options, call).verdict !== 'allow') return undefined
  const text = [...options, code].join('\n')
  if (STARTS_PROGRAMS.test(text) || (USES_NETWORK.test(text) && !namesOnlyOwnServers(code))) return undefined
  const found = prose(code)
  const isHarmlessPhrase = found.matched === 'phrase' && (!sqlIn(code) || usesOwnDatabase(code, call))
  if (found.verdict !== 'allow' && !isHarmlessPhrase) return undefined
  const language = codeLanguageOf(name)
  if (language) {
    const file = join(state.cwd, 'inline')
    return judgeCode([{ text: code, language, file, args: given.map(plainWord) }], call, (line) =>
      call.script(line),
    )
  }
  const strings = quoted(code)
  const staysHere =
    !LEADS_OUT.test(text) &&
    !strings.some((each) => /^\s*\||\|\s*$/.test(each)) &&
    !mayOpenProgram(call, given) &&
    options.every((option) => PLAIN_OPTION.test(option)) &&
    staysInside([...given, ...strings.filter((each) => NAMES_PATH.test(each))], call).verdict === 'allow'
  return staysHere ? allow() : undefined
}
