import { ellipsize } from '../../../shared/util/cut-text.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import {
  ConnectorAuthError,
  ReauthRequired,
  SecureStorageUnavailable,
  ServiceRefusal,
} from '../contract/errors.ts'
import { scrubKey, secretParts } from '../keys/scrub-key.ts'

const MAX_CHARS = 240
const OURS = [ConnectorAuthError, ReauthRequired, SecureStorageUnavailable]
const TOO_SLOW = ['AbortError', 'TimeoutError']

/** Messages that we wrote for the user are sentences. Those of the system and of libraries rarely are. */
const isForUser = (error: Error) =>
  OURS.some((kind) => error instanceof kind) ||
  (!(error instanceof TypeError || error instanceof ServiceRefusal) && /^\p{Lu}.*[.?]$/u.test(error.message))

function textOf(error: unknown): string {
  if (typeof error === 'string') return error
  if (!(error instanceof Error)) return 'That did not work. Try again.'
  if (TOO_SLOW.includes(error.name)) return 'The service took too long to answer. Try again.'
  return isForUser(error) ? error.message : 'Jarn could not reach the service. Try again in a moment.'
}

/** The one sentence that a page shows for a failure. It never contains the secret. */
export const connectorErrorText = (error: unknown, secret?: string): string =>
  ellipsize(oneLine(scrubKey(textOf(error), secretParts(secret))), MAX_CHARS)
