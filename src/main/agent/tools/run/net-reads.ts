/**
 * Turns a typed dig or nslookup line into a program with its arguments, and later words the
 * output. The pattern must match the whole line, so an option that it does not list, such as -f,
 * yields no recipe. The same recipe then goes to netReadText, which takes the label and the limits
 * from it.
 */
const LOOKUP =
  /^(dig|nslookup)(?: \+short)?(?: -(?:type|query)=([a-z]+))? ([a-z\d_][\w.-]{0,252})(?: (a|aaaa|cname|mx|ns|txt|soa|srv|caa))?(?: \+short)?$/i
const LIMITS = { maxLines: 40, maxChars: 4000 }

export interface NetReadRecipe {
  tool: string
  args: string[]
  label: string
  maxLines?: number
  maxChars?: number
}

/** The name look-up that a line asks for. */
export function netReadFor(line: string): NetReadRecipe | undefined {
  const [, program, typeOption, name, typeWord] = LOOKUP.exec(line.trim().replace(/[ \t]+/g, ' ')) ?? []
  if (!program || !name) return undefined
  // The option beats the trailing word, and A is the default.
  const [tool, type] = [program.toLowerCase(), (typeOption ?? typeWord ?? 'A').toUpperCase()]
  const args = tool === 'dig' ? ['+short', name, type] : [`-type=${type}`, name]
  return { tool, args, label: `${type} records of ${name}`, ...LIMITS }
}

export function netReadText(
  { tool, label, maxLines, maxChars }: NetReadRecipe,
  output: string,
  exitCode = 0,
): string {
  const lines = output
    .trim()
    .split(/\r\n?|\n/)
    .slice(0, maxLines)
    .join('\n')
  const body = maxChars && lines.length > maxChars ? `${lines.slice(0, maxChars)}\n...(truncated)` : lines
  // With +short, dig prints nothing for a missing record and still exits with 0. An empty body
  // with exit code 9 is a failure instead.
  if (tool === 'dig' && !body && exitCode === 0)
    return `${label}: none (the name has no such record right now)`
  if (tool === 'nslookup' && /Non-existent domain|can't find|No answer/i.test(body))
    return `${label}: none\n${body}`
  return `${label}${exitCode === 0 ? '' : ` (exit ${exitCode})`}:\n${body || '(no output)'}`
}
