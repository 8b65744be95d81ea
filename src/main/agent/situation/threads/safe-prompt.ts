import { TOKEN_ONCE } from '../../../../shared/redaction/redact.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'

const PROMPT_MAX = 120
const SECRETISH = /[\w+/=-]{32,}|passw(?:or)?d|secret|token|bearer|api[-_ ]?key/i

/** A prompt or a commit's subject without its web addresses; undefined when it is empty or may hold a secret. */
export function safePrompt(raw: string, limit = PROMPT_MAX): string | undefined {
  const text = oneLine(raw)
  if (!text || SECRETISH.test(text) || TOKEN_ONCE.test(text)) return undefined
  return ellipsize(text.replace(/https?:\/\/\S+/gi, '(link)'), limit)
}
