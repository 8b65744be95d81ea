import { APIConnectionTimeoutError, APIError } from '@anthropic-ai/sdk'
import { messageOf } from '../../src/shared/util/message-of.ts'
import { Refusal } from '../http/refusal.ts'

const DETAIL_MAX = 300

function retryAfterMs(headers: Headers | undefined): number | undefined {
  const waitMs =
    Number.parseFloat(headers?.get('retry-after-ms') ?? '') ||
    Number.parseFloat(headers?.get('retry-after') ?? '') * 1000
  return waitMs >= 0 ? waitMs : undefined
}

/** Maps a failed model call to what the application is told. */
export function modelRefusal(error: unknown, key: string): Refusal {
  // A server may quote the key in its error.
  const detail = messageOf(error).replaceAll(key, '[key]').slice(0, DETAIL_MAX)
  if (error instanceof APIConnectionTimeoutError)
    return new Refusal(504, 'model_timeout', 'The model did not answer in time.')
  const { status, headers } = error instanceof APIError ? error : ({} as Partial<APIError>)
  switch (status) {
    // The application would read a 401 as "signed out".
    case 401:
    case 403:
      return new Refusal(503, 'model_key_refused', 'The model server refused JARN_MODEL_KEY.')
    case 429:
      return new Refusal(429, 'rate_limited', 'The model is rate limited.', retryAfterMs(headers))
    case 400:
      return new Refusal(400, 'model_rejected', `The model server rejected the request: ${detail}`)
    case 413:
      return new Refusal(413, 'too_large', 'The request is too large for the model.')
    default:
      return new Refusal(503, 'model_unavailable', `The model is unavailable: ${detail}`)
  }
}
