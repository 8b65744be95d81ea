/*
 * Sorts transport failures in two ways: whether a retry makes sense, and which short tag goes into
 * a log. Both read the error code first and fall back on patterns over the message, and both treat
 * the transports' own refusals by their exact message.
 */
import { asObject, textOr } from '../../../../shared/util/json.ts'

/** The messages of the transports' own refusals. */
const NON_RETRYABLE_ERRORS = ['signed-out', 'credential-unavailable', 'response-budget']

const TAGS_BY_CODE: [RegExp, string][] = [
  [/^(?:ENOTFOUND|EAI_AGAIN)$/, 'dns'],
  [/^(?:ETIMEDOUT|UND_ERR_(?:CONNECT|HEADERS|BODY)_TIMEOUT)$/, 'timeout'],
  [/^(?:ECONNRESET|ECONNREFUSED|EPIPE|UND_ERR_SOCKET|UND_ERR_CLOSED)$/, 'reset'],
]
/**
 * The first match wins, so the general 'fetch failed' must stay last or it would hide a more
 * telling word in the same message.
 */
const TAGS_BY_MESSAGE: [RegExp, string][] = [
  [/timed out|timeout/i, 'timeout'],
  [/enotfound|eai_again|getaddrinfo|\bdns\b/i, 'dns'],
  [/econnreset|connection reset|socket hang up|other side closed|\bepipe\b/i, 'reset'],
  [/fetch failed/i, 'fetch_failed'],
]
/**
 * A code missing from this list does not settle the matter, as the message is still tested: 'fetch
 * failed' with an ENOTFOUND cause counts as transient.
 */
const TRANSIENT_ERROR_CODES = ['ECONNRESET', 'EPIPE', 'EAI_AGAIN', 'UND_ERR_SOCKET', 'UND_ERR_CLOSED']
const TRANSIENT_MESSAGE =
  /fetch failed|econnreset|socket hang up|connection reset|other side closed|epipe|network|tls|handshake/i

/**
 * The error's own code wins; otherwise the code of its direct cause is used, which is where Node's
 * fetch puts it. Deeper causes are not searched.
 */
function errorCodeOf(error: unknown): string {
  const { code, cause } = asObject(error) ?? {}
  return textOr(code, '') || textOr(asObject(cause)?.code, '')
}

const tagIn = (tags: [RegExp, string][], text: string) => tags.find(([pattern]) => pattern.test(text))?.[1]

/** Whether a second attempt may succeed. */
export function isTransientTransportError(error: unknown): boolean {
  // An abort or a timeout has ended the attempt on purpose, whatever its message says, so the name
  // is checked before any pattern.
  if (!(error instanceof Error) || ['AbortError', 'TimeoutError'].includes(error.name)) return false
  if (NON_RETRYABLE_ERRORS.includes(error.message)) return false
  return TRANSIENT_ERROR_CODES.includes(errorCodeOf(error)) || TRANSIENT_MESSAGE.test(error.message)
}

/**
 * With no pattern matching, the error's name serves as the tag, if it is one plain word of at most
 * 32 characters.
 */
function tagOfError({ name, message }: Error): string | undefined {
  if (NON_RETRYABLE_ERRORS.includes(message)) return message.replaceAll('-', '_')
  if (name === 'TimeoutError') return 'timeout'
  return tagIn(TAGS_BY_MESSAGE, message) ?? /^[a-z]\w{0,31}$/i.exec(name)?.[0]
}

/** A word for the failure that never quotes its message, so that it can be logged. */
export function transportErrorTag(error: unknown): string {
  const code = errorCodeOf(error)
  return (
    tagIn(TAGS_BY_CODE, code) ??
    (error instanceof Error ? tagOfError(error) : undefined) ??
    (/^[A-Z\d_]{2,40}$/.test(code) ? code : 'error')
  )
}
