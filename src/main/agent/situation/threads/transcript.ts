/*
 * Reads the lines of a Claude Code transcript and works out what the session did last, whether its
 * title still fits and how it ended. turnsOf turns the text into turns, oldest first, which
 * sessionNowOf and sessionEnd then take. Commits are taken from the shell commands of tool calls,
 * prompts from what the user typed, and both must pass safePrompt before they are shown.
 */
import { wordsOf } from '../../../../shared/ranking/words.ts'
import { asObject, type JsonObject, parseJson, textOr } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import { safePrompt } from './safe-prompt.ts'

const COMMITS_MAX = 5
const PROMPTS_MAX = 6
/** What the tool writes in the user's name. */
const NOT_TYPED = /^(?:[<[]|Caveat:|Summary:|This session is being continued)/
/**
 * The second group is the closing word, which must come back at the start of a line. The third is
 * the text between.
 */
const HERE_DOCUMENT = /<<-?[ \t]*(["']?)(\w+)\1[ \t]*\n(.*?)\n[ \t]*\2\b/s
/**
 * Combined flags such as `-am` match too. Escaped quotes don't end a double-quoted message.
 */
const MESSAGE_OPTION = / -[a-z]*m[ \t]+(?:"((?:[^"\\]|\\.)*)"|'([^']*)')/is

export type SessionEnd = 'mid_task' | 'waiting_on_user' | 'done'

export interface SessionNow {
  /** The newest first, as are the prompts. */
  commits: string[]
  prompts: string[]
  doing?: string
  /** None of the title's words is in the recent commits and prompts. */
  titleStale: boolean
}

interface Turn {
  byUser: boolean
  text: string
  parts: JsonObject[]
}

/** The main conversation in a Claude Code transcript, without that of its sub-agents. */
export function turnsOf(tail: string): Turn[] {
  return tail.split('\n').flatMap((line) => {
    // The cheap test spares parsing the other records, and the type is checked again afterwards
    // because the same text can occur deeper in a line.
    const record = /"type":"(?:user|assistant)"/.test(line) ? asObject(parseJson(line)) : null
    if (!record || record.isSidechain === true || !['user', 'assistant'].includes(textOr(record.type, '')))
      return []
    const content = asObject(record.message)?.content
    const parts = objectsOf(content)
    const text = textOr(content, null) ?? parts.map((part) => textOr(part.text, '')).join(' ')
    return { byUser: record.type === 'user', text: oneLine(text), parts }
  })
}

const hasPart = ({ parts }: Turn, type: string) => parts.some((part) => part.type === type)

/** The first line of the message of the commit that a shell command makes. */
export function commitSubjectOf(command: string): string | null {
  // The span between `git` and `commit` may not cross a pipe, `;`, `&` or a line break, so in `git
  // add . && git commit` the match starts at the second `git`.
  const start = command.search(/\bgit\b[^|;&\n]*\bcommit\b/)
  if (start < 0 || /--amend.*--no-edit|commit\s+--allow-empty-message/.test(command)) return null
  const rest = command.slice(start)
  const [, doubleQuoted, singleQuoted = ''] = MESSAGE_OPTION.exec(rest) ?? []
  // The here-document is tried first, because in `-m "$(cat <<'EOF' ...` the quoted text would
  // begin with the shell code.
  const message = HERE_DOCUMENT.exec(rest)?.[3] ?? (doubleQuoted ?? singleQuoted).replaceAll('\\"', '"')
  return message.trim().split('\n')[0]!.trim() || null
}

/**
 * Reverses the given array in place, so callers must pass one of their own. As a set keeps the
 * first of equal texts, a repeated prompt holds its newest position.
 */
const newestSafe = (texts: string[], max: number) =>
  [...new Set(texts.reverse().flatMap((text) => safePrompt(text) ?? []))].slice(0, max)

export function sessionNowOf(title: string, turns: readonly Turn[]): SessionNow {
  // Tool results are stored as user records too and must not pass for prompts.
  const typed = turns.filter(
    (turn) => turn.byUser && !hasPart(turn, 'tool_result') && !NOT_TYPED.test(turn.text),
  )
  const subjects = turns
    .flatMap(({ parts }) => parts)
    .filter(({ type, name }) => type === 'tool_use' && name === 'Bash')
    .flatMap(({ input }) => commitSubjectOf(textOr(asObject(input)?.command, '')) ?? [])
  const prompts = newestSafe(
    typed.map(({ text }) => text),
    PROMPTS_MAX,
  )
  const commits = newestSafe(subjects, COMMITS_MAX)

  // A short answer such as "ok" says little, so the newest prompt of three words or more is
  // preferred.
  const asked = prompts.find((prompt) => prompt.split(' ').length >= 3) ?? prompts[0]
  const doing = commits[0] ? `committed "${commits[0]}"` : asked && `asked "${asked}"`
  const recentWords = new Set(wordsOf([...commits, ...prompts].join(' ')))
  const titleWords = wordsOf(title).filter(({ length }) => length >= 3)
  // One commit or three prompts are needed before a title can be stale. A title without words of
  // three letters or more is never stale.
  const hasEvidence = commits.length > 0 || prompts.length >= 3
  const titleStale = hasEvidence && titleWords.length > 0 && !titleWords.some((word) => recentWords.has(word))
  return { commits, prompts, ...(doing && { doing }), titleStale }
}

export function sessionEnd(turns: readonly Turn[]): SessionEnd | undefined {
  // Skips user turns that are empty or start with `<`, unless they hold a tool result, and
  // assistant turns with neither text nor a tool call.
  const last = turns.findLast((turn) =>
    turn.byUser
      ? hasPart(turn, 'tool_result') || /^[^<]/.test(turn.text)
      : turn.text || hasPart(turn, 'tool_use'),
  )
  if (!last) return undefined
  // A user turn at the end still awaits its answer, and a tool call without text awaits its
  // result.
  if (last.byUser || !last.text) return 'mid_task'
  return last.text.endsWith('?') ? 'waiting_on_user' : 'done'
}
