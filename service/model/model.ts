/*
 * Opens the model client for one call of the service and wraps it in the small `Model` interface.
 * `openModel` checks the settings and chooses the model's name and thinking options once; `send`
 * and `stream` both build their bodies from these. Errors of the client go through `fail` and stop
 * reasons through `checkEnding`, so that callers have only `Refusal`s to handle.
 */
import Anthropic from '@anthropic-ai/sdk'
import type { Call, Service } from '../http/endpoint.ts'
import { LastingRefusal, Refusal } from '../http/refusal.ts'
import { checkEnding } from './endings.ts'
import { modelRefusal } from './failures.ts'
import { chooseModel, type ModelChoice } from './models.ts'

const FIRST_BYTE_TIMEOUT_MS = 120_000

export type ModelRequest = Omit<Anthropic.MessageCreateParamsNonStreaming, 'model' | 'stream' | 'thinking'>

/** The model for one call of the service. Every failure is thrown as a `Refusal`. */
export interface Model {
  name: string
  knowsToolset: boolean
  send(request: ModelRequest): Promise<Anthropic.Message>
  /** Throws when the stream ends before the message does. */
  stream(request: ModelRequest): AsyncGenerator<Anthropic.RawMessageStreamEvent>
}

export function openModel(
  { headers, signal }: Pick<Call, 'headers' | 'signal'>,
  {
    settings: { model: settings, settingsPlace, log },
  }: { settings: Pick<Service['settings'], 'model' | 'settingsPlace' | 'log'> },
  choice: ModelChoice,
): Model {
  if (!settings)
    throw new LastingRefusal(
      'no_model',
      'No AI model is set up.',
      'Put its key into JARN_MODEL_KEY',
      settingsPlace,
    )
  // The SDK reads its own environment variables for a key, address or log level that is not passed.
  const client = new Anthropic({
    apiKey: settings.key,
    baseURL: settings.url,
    logLevel: 'off',
    // The application decides whether and when to try again.
    maxRetries: 0,
    timeout: FIRST_BYTE_TIMEOUT_MS,
  })
  const { name, thinking, effort } = chooseModel(settings, headers, choice)
  // The effort is merged into the request's own `output_config`: a `format` together with the
  // effort "low" gives both in one object. With neither, the field is left out.
  const bodyOf = ({ output_config, ...request }: ModelRequest) => ({
    ...request,
    model: name,
    ...(thinking && { thinking }),
    ...((output_config || effort) && { output_config: { ...output_config, ...(effort && { effort }) } }),
  })

  // The order matters. A `Refusal` from `checkEnding` passes unchanged, and a caller's abort is
  // recognised before it could be logged as a failure of the model.
  const fail = (error: unknown): never => {
    if (error instanceof Refusal) throw error
    if (signal.aborted) throw new Refusal(499, 'aborted', 'The caller closed the connection.')
    const refusal = modelRefusal(error, { key: settings.key, name, settingsPlace })
    log(`the model call failed (${refusal.reason}): ${refusal.message}`)
    throw refusal
  }

  return {
    name,
    knowsToolset: settings.toolset,
    async send(request) {
      const message = await client.messages.create(bodyOf(request), { signal }).catch(fail)
      checkEnding(message.stop_reason)
      return message
    },
    async *stream(request) {
      try {
        let complete = false
        for await (const event of await client.messages.create(
          { ...bodyOf(request), stream: true },
          { signal },
        )) {
          // Checked before the event is yielded, so the consumer gets the refusal in place of the
          // ending. Text yielded earlier has already reached it.
          if (event.type === 'message_delta') checkEnding(event.delta.stop_reason)
          complete ||= event.type === 'message_stop'
          yield event
        }
        // Thrown inside the `try` so that `fail` converts it: to 499 if the caller has left,
        // otherwise to 503, since a plain `Error` has no status.
        if (!complete) throw new Error('The stream ended before the message did.')
      } catch (error) {
        fail(error)
      }
    },
  }
}
