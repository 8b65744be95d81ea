import { oneLine } from '../../../../shared/util/one-line.ts'
import { isSuspect } from '../../suspect-text.ts'

const CHARS_PER_TOKEN = 4

/** About how many tokens a model reads in a text. */
export const estimateTokens = (text: string): number => Math.ceil(text.length / CHARS_PER_TOKEN)

/** A documentation text as one line that can close no tag around it; empty when it gives orders to a model. */
export function docsLine(text = ''): string {
  const line = oneLine(text).replace(/<(?=[/!])/g, '< ')
  return isSuspect(line) ? '' : line
}

const SHELL_LINE =
  /^(?:[$#%>] ?[a-z]|(?:sudo|brew|npm|npx|pnpm|yarn|pip3?|curl|wget|git|apt(?:-get)?|chmod|chown|rm|bash|sh|powershell|docker) +\S)/

/** A step that is typed into a shell. A model gets none from documentation. */
export const isShellStep = (text: string): boolean => SHELL_LINE.test(text.trim())
