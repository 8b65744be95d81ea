import { maskToldSecrets } from '../../../../shared/memory/looks-secret.ts'
import { REDACTED } from '../../../../shared/redaction/redact.ts'
import { looksLikeSecret } from '../../../../shared/safety/secret-shape.ts'

/** Returns the text as it may be shown, logged or saved. */
export const masked = (text: string): string =>
  maskToldSecrets(text).replace(/\S+/g, (word) => (looksLikeSecret(word) ? REDACTED : word))

/** Returns the start of a text for a log line. It masks first, because a cut key is no longer recognised. */
export const excerpt = (text: string, chars: number): string => masked(text).slice(0, chars)
