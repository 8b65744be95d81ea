import { ENV_ASSIGN_RE, PATH_LIKE_RE, WRAPPER_BINS } from '../replies/shell-line.ts'

export interface ShellToken {
  kind: 'plain' | 'comment' | 'string' | 'op' | 'env' | 'bin' | 'flag' | 'path'
  text: string
}

/** Every character belongs to one of the alternatives, so the matches cover the whole line. */
const TOKEN =
  /(?<space>\s+)|(?<comment>(?<!\S)#.*)|(?<string>'[^']*'?|"(?:\\.?|[^"\\])*"?)|(?<op>&&|\|\||2>&1|1>&2|>>|<<|[|;><&])|[^\s|;><&'"]+/gs
const STARTS_COMMAND = ['&&', '||', '|', ';']

function argumentKind(word: string): ShellToken['kind'] {
  if (/^--?[a-z\d]/i.test(word)) return 'flag'
  return PATH_LIKE_RE.test(word) ? 'path' : 'plain'
}

/** Splits a shell line for colouring. The tokens' texts, joined, are the line. */
export function tokenizeShellLine(line: string): ShellToken[] {
  let commandNext = true
  return [...line.matchAll(TOKEN)].map(({ 0: text, groups = {} }) => {
    if (groups.space) return { kind: 'plain', text }
    if (groups.comment) return { kind: 'comment', text }
    if (groups.op) {
      commandNext ||= STARTS_COMMAND.includes(text)
      return { kind: 'op', text }
    }
    if (groups.string) {
      commandNext = false
      return { kind: 'string', text }
    }
    if (!commandNext) return { kind: argumentKind(text), text }
    if (ENV_ASSIGN_RE.test(text)) return { kind: 'env', text }
    commandNext = WRAPPER_BINS.has(text)
    return { kind: 'bin', text }
  })
}
