/*
 * Turns the error of a model call into the `Refusal` that the application receives. `modelRefusal`
 * first cleans the message, then lets `lastingRefusal` look for conditions that only the user can
 * end, such as a refused key or spent credit, and maps what remains by its status. An error
 * without a status ends in the default 503, unless it is a timeout.
 */
import { APIConnectionTimeoutError, APIError } from '@anthropic-ai/sdk'
import { messageOf } from '../../src/shared/util/message-of.ts'
import { isWebPage, LastingRefusal, Refusal } from '../http/refusal.ts'

/**
 * The cut comes after the key is replaced. Cutting first could leave a part of the key that the
 * replacement no longer matches.
 */
const DETAIL_MAX = 300

function retryAfterMs(headers: Headers | undefined): number | undefined {
  // A missing header parses to NaN, which `||` skips and `??` would not. A `retry-after` of "2"
  // gives 2000, while one that holds a date gives NaN, fails the comparison below and yields
  // undefined.
  const waitMs =
    Number.parseFloat(headers?.get('retry-after-ms') ?? '') ||
    Number.parseFloat(headers?.get('retry-after') ?? '') * 1000
  return waitMs >= 0 ? waitMs : undefined
}

/** The vendor's own sentences, from their beginning: another message may quote the user's words. */
const NO_CREDIT = /^Your credit balance\b/
const LIMIT_REACHED = /^You have reached your\b.*\busage limits\b/

interface ModelCall {
  key: string
  /** The model's name. */
  name: string
  settingsPlace: string
}

/** Returns a refusal that only the user can end, if the failure is one. */
function lastingRefusal(
  { status, apiMessage }: Partial<APIError>,
  { name, settingsPlace }: ModelCall,
): LastingRefusal | undefined {
  const refusal = (reason: string, problem: string, remedy: string) =>
    new LastingRefusal(reason, problem, remedy, settingsPlace)
  // A missing `apiMessage` is tested as empty text, which matches neither sentence.
  const says = (sentence: RegExp) => status === 400 && sentence.test(apiMessage ?? '')
  if (status === 401 || status === 403)
    return refusal('model_key_refused', 'The AI model’s server refused the key.', 'Check JARN_MODEL_KEY')
  if (status === 402 || says(NO_CREDIT))
    return refusal(
      'model_no_credit',
      'The AI model’s account is out of credit.',
      'Top it up, or change JARN_MODEL_KEY',
    )
  if (says(LIMIT_REACHED))
    return refusal(
      'model_limit_reached',
      'The AI model’s account has reached its spending limit.',
      'Raise the limit, or change JARN_MODEL_KEY',
    )
  if (status === 404)
    return refusal(
      'model_unknown',
      'The AI model isn’t available.',
      `Name another one than ${name} in JARN_MODEL`,
    )
  return undefined
}

/** Maps a failed model call to what the application is told. */
export function modelRefusal(error: unknown, call: ModelCall): Refusal {
  // A server may quote the key in its error.
  const detail = messageOf(error).replaceAll(call.key, '[key]').slice(0, DETAIL_MAX)
  // Tested before the status, because this class is an `APIError` too but has no status and would
  // end as a 503.
  if (error instanceof APIConnectionTimeoutError)
    return new Refusal(504, 'model_timeout', 'The model did not answer in time.')
  const failure = error instanceof APIError ? error : ({} as Partial<APIError>)
  // When the detail is a web page, no status counts as lasting: a 403 then becomes the default 503
  // and not `model_key_refused`.
  const lasting = isWebPage(detail) ? undefined : lastingRefusal(failure, call)
  if (lasting) return lasting
  switch (failure.status) {
    case 429:
      return new Refusal(429, 'rate_limited', 'The model is rate limited.', retryAfterMs(failure.headers))
    case 400:
      return new Refusal(400, 'model_rejected', `The model server rejected the request: ${detail}`)
    case 413:
      return new Refusal(413, 'too_large', 'The request is too large for the model.')
    default:
      return new Refusal(503, 'model_unavailable', `The model is unavailable: ${detail}`)
  }
}
