/*
 * Judges free text by the commands and phrases it contains. `judgeProse` collects candidates with
 * `commandsIn`, passes each to the `judgeScript` callback and keeps the worst verdict. Only when
 * no candidate is held does `phraseVerdict` look for destructive wording, SQL and actions on the
 * stop list. The judge comes in as a parameter, so nothing here depends on the script checker that
 * calls it.
 */
import { names, programName } from '../shell/word.ts'
import { allow, ask, type CommandDecision, RANK, refuse, type Verdict, worst } from '../verdict.ts'

const SHOWN_MAX_CHARS = 400
/**
 * The name counts too: the slice ends at `index + 30`, so at most 29 words follow it.
 */
const CANDIDATE_MAX_WORDS = 30

const KNOWN =
  names(`rm rmdir mv sudo doas chmod chown dd mkfs shred diskutil launchctl crontab killall pkill shutdown reboot
  git npm pnpm yarn npx pip pip3 brew gem cargo curl wget ssh scp rsync docker kubectl helm terraform pulumi aws gcloud gh
  vercel netlify firebase supabase prisma wrangler rails rake psql dropdb xcrun osascript`)
const STOP_AT = names(
  'and then or but so to because before after when while if which that with for in on from is was will',
)
/**
 * The patterns are global so that `match` returns every hit; a harmless first one, such as "delete
 * all build files", then cannot hide a later one.
 */
const DESTRUCTIVE_PHRASES = [
  /\b(?:drop|wipe|erase|destroy|purge|truncate|reset|delete|remove)(?: [\w.'-]{1,30}){0,3}? (?:databases?|tables?|schemas?|data|users|records|accounts)\b(?! (?:attributes?|components?|headers?|layout|props?|sorting)\b)/gi,
  /\b(?:delete|remove|wipe|erase) (?:all|every\w*|the (?:whole|entire))(?: (?!(?:delete|remove|wipe|erase)\b)[\w./-]{1,40}){0,3}/gi,
  /\bforce[- ]push\w*|\brewrite (?:the )?(?:git )?history\b|\bempty (?:the )?trash\b|\b(?:format|erase) (?:the |my )?(?:disk|drive)\b(?! (?:usage|space|size)\b)/gi,
]
const MADE_AGAIN =
  /(?<![\w.])(?:node_modules|build|dist|\.expo|\.next|DerivedData|Pods|caches?|te?mp|output|artifacts?|lockfile|\.turbo)\b/i
/** Edits of code, which its history keeps: "remove all unused imports". */
const IN_CODE =
  /^(?!.*\b(?:files?|folders?|projects?|everything|except|but|cloud|lambda|edge|app)\b).*\b(?:console\.\w+|imports|warnings|references|usages|whitespace|semicolons|function|styles|css)\b/i
const HOLDS_DATA = /\b(?:tables?|databases?|data|users|records|schemas?|accounts)\b/i
const STOP_LIST =
  /\b(?:pay|purchase|buy|subscribe|transfer (?:money|funds)|publish|deploy|send (?:an? |the )?(?:e-?mail|message|invite|text)|(?:sign|log)[- ]in(?:to| to)|(?:physical|real) device)\b/i
const ENDS_CLAUSE = /[,;:!?)]$|(?<=[^.])\.$/

const QUOTED = /(["'])((?:(?!\1)[^\\\n]|\\.){1,300})\1/g
const QUOTED_LIST = /(?:(["'])(?:(?!\1)[^\\\n]|\\.){1,300}\1(?:\s*,\s*\[?\s*)?)+/g

export const DESTRUCTIVE_SQL = 'runs SQL that drops, truncates or deletes data'

/** A server or a test deletes such rows one by one, as in "delete from notes where id = ?". */
const DELETES_BOUND_ROWS =
  /\bdelete\s+from\s+["`\w.]+\s+where\s+["`\w.]+\s*(?:=|in\s*\()\s*(?:\?|%s|\$\d|\$\{|[:@]\w)/gi

/**
 * Bound deletes are cut out and the rest is still searched: in "delete from notes where id = ?;
 * drop table notes", the first part goes and the drop is found.
 */
export const sqlIn = (code: string) => holdsSql(code.replace(DELETES_BOUND_ROWS, ''))

const holdsSql = (text: string) =>
  /\b(?:drop\s+(?:table|database|schema|index|view|column)|truncate\s+table|delete\s+from(?!\s+(?:the|my|our|your|this|that|these|those)\s+(?!(?:where|as|using)\b)\w+\b(?!\s+where\b)))\s+[\w"`[]|\btruncate\s+[\w."]+\s*(?:;|cascade)/i.test(
    text,
  )

/**
 * Three searches overlap on purpose: backticked spans, quoted strings or lists, and bare words.
 * Each candidate is judged by itself, and the set removes equal ones.
 */
function commandsIn(text: string): string[] {
  const spans = [...text.matchAll(/`([^`\n]*)`/g)]
    .map((match) => match[1]!.trim())
    .filter((span) => /^(?:[a-z_]|\.{0,2}\/|~\/|\$\()/i.test(span))
  // Code gives a command as one string or as a list of strings.
  const inCode = [...text.matchAll(QUOTED_LIST)]
    .map(([list]) => [...list.matchAll(QUOTED)].map(([, , inner]) => inner!).join(' '))
    .filter((command) => KNOWN.has(programName(command.trim().split(/\s/, 1)[0])))
  const words = text.split(/[\s`]+/)
  // A final dot goes only after a character other than a dot or slash, so "build." becomes "build"
  // while ".." stays a path.
  const trimmed = (word: string) =>
    word.replace(/(?<![,;:!?)"'])[,;:!?)"']+$/, '').replace(/(?<=[^./])\.$/, '')
  // In "run rm -rf build, then stop", "rm" starts a candidate and the comma after "build" ends it,
  // which gives "rm -rf build". Each known name starts its own, so "sudo rm x" also yields "rm x".
  const named = words.flatMap((word, index) => {
    const name = trimmed(word.replace(/^(?:[\w.]*\(|["'[])+/, ''))
    if (!KNOWN.has(name)) return []
    const command = [name]
    for (const next of ENDS_CLAUSE.test(word) ? [] : words.slice(index + 1, index + CANDIDATE_MAX_WORDS)) {
      if (STOP_AT.has(trimmed(next).toLowerCase())) break
      command.push(trimmed(next).replace(/^["']/, ''))
      if (ENDS_CLAUSE.test(next)) break
    }
    return command.join(' ')
  })
  return [...new Set([...spans, ...inCode, ...named])]
}

function phraseVerdict(text: string): Verdict {
  // A match on rebuildable output or on code is skipped unless it also names data: "delete all
  // dist files" is passed over, "delete all cache tables" is refused.
  const phrase = DESTRUCTIVE_PHRASES.flatMap((pattern) => text.match(pattern) ?? []).find(
    (match) => !(MADE_AGAIN.test(match) || IN_CODE.test(match)) || HOLDS_DATA.test(match),
  )
  if (phrase) return refuse(`would ${phrase.trim().toLowerCase()}`)
  if (sqlIn(text)) return refuse(DESTRUCTIVE_SQL)
  return STOP_LIST.test(text)
    ? ask("needs the user's go-ahead (money, publishing, sending, sign-ins or devices)")
    : allow()
}

/** Judges the commands that a text names, and its phrases when none of those is held. */
export function judgeProse(text: string, judgeScript: (script: string) => Verdict): CommandDecision {
  let folded = allow()
  let command = ''
  for (const candidate of commandsIn(text)) {
    const next = worst(folded, judgeScript(candidate))
    // The name changes only when the rank rises, so among equally bad candidates the first is
    // reported.
    if (RANK[next.verdict] > RANK[folded.verdict]) command = candidate
    folded = next
  }
  if (command) return { ...folded, command, matched: 'command' }
  const verdict = phraseVerdict(text)
  return {
    ...verdict,
    command: text.trim().slice(0, SHOWN_MAX_CHARS),
    ...(verdict.verdict !== 'allow' && { matched: 'phrase' }),
  }
}
