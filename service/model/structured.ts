import type Anthropic from '@anthropic-ai/sdk'
import { zodOutputFormat } from '@anthropic-ai/sdk/helpers/zod'
import type { z } from 'zod'
import {
  LOOP_STREAM_CONTROL_PREFIX,
  type PlannerUsage,
  type StreamFrame,
} from '../../src/shared/loop/planner.ts'
import { parseJson } from '../../src/shared/util/json.ts'
import { Refusal } from '../http/refusal.ts'
import type { Writing } from '../http/streamed-reply.ts'
import { cached, textBlock } from './blocks.ts'
import type { Model, ModelRequest } from './model.ts'

const RESET = LOOP_STREAM_CONTROL_PREFIX + JSON.stringify({ t: 'reset' } satisfies StreamFrame)

export type OutputFormat = Anthropic.JSONOutputFormat

export function outputFormat(schema: z.ZodType): OutputFormat {
  return { type: 'json_schema', schema: zodOutputFormat(schema).schema }
}

export type Reading<Value> = { ok: true; value: Value } | { ok: false; reason: string }

/** A request whose reply is one JSON value. */
export interface StructuredRequest<Value> {
  /** Stable texts first. The server may cache the prefix that ends with each. */
  system: string[]
  messages: Anthropic.MessageParam[]
  format: OutputFormat
  maxTokens: number
  /** Validates the reply. The reason of a refusal is shown to the model. */
  read(reply: unknown): Reading<Value>
}

export const readWith =
  <Value>(schema: z.ZodType<Value>) =>
  (reply: unknown): Reading<Value> => {
    const { data, error } = schema.safeParse(reply)
    if (!error) return { ok: true, value: data }
    const { path, message } = error.issues[0]!
    return { ok: false, reason: `${path.join('.')}: ${message}` }
  }

export const modelRequestOf = ({
  system,
  messages,
  format,
  maxTokens,
}: StructuredRequest<unknown>): ModelRequest => ({
  system: system.map((text) => cached(textBlock(text))),
  messages,
  max_tokens: maxTokens,
  output_config: { format },
})

/** Also matches a string that the end of the reply cut off, so that its escaped quotes are not searched from again. */
const JSON_STRING = /"(?:[^"\\]|\\.)*"?/gs
const escaped = (character: string) => JSON.stringify(character).slice(1, -1)

/** Reads JSON that a model wrote. Models often leave the line breaks of a longer text unescaped. */
export const parseWrittenJson = (text: string): unknown =>
  parseJson(text) ?? parseJson(text.replace(JSON_STRING, (string) => string.replace(/\p{Cc}/gu, escaped)))

/** A server that ignores `output_config` may put a code fence or a sentence around the JSON. */
const jsonIn = (text: string): unknown =>
  parseWrittenJson(text) ?? parseWrittenJson(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1))

/** Streams the reply's JSON text. An invalid reply is asked for once more after a reset frame, then refused with 502. */
export async function* writeStructured<Value>(
  model: Model,
  request: StructuredRequest<Value>,
): Writing<{ value: Value; usage: PlannerUsage }> {
  const usage: PlannerUsage = { input: 0, cache_read: 0, cache_write: 0, output: 0 }
  const first = yield* attempt(model, request, usage)
  if (first.reading.ok) return { value: first.reading.value, usage }

  yield RESET
  const repair: Anthropic.MessageParam[] = [
    { role: 'assistant', content: [textBlock(first.text.trim() || '{}')] },
    {
      role: 'user',
      content: [
        textBlock(
          `That reply was refused: ${first.reading.reason}\nNothing of it was used. Write the whole reply again, corrected.`,
        ),
      ],
    },
  ]
  const { reading } = yield* attempt(model, { ...request, messages: [...request.messages, ...repair] }, usage)
  if (reading.ok) return { value: reading.value, usage }
  throw new Refusal(502, 'invalid_reply', `The model's reply was invalid twice: ${reading.reason}`)
}

/** Adds the call's token counts to `usage`. */
async function* attempt<Value>(
  model: Model,
  request: StructuredRequest<Value>,
  usage: PlannerUsage,
): Writing<{ text: string; reading: Reading<Value> }> {
  let text = ''
  let stopReason: Anthropic.StopReason | null = null
  for await (const event of model.stream(modelRequestOf(request))) {
    if (event.type === 'message_start') {
      const counts = event.message.usage
      usage.input += counts?.input_tokens ?? 0
      usage.cache_read += counts?.cache_read_input_tokens ?? 0
      usage.cache_write += counts?.cache_creation_input_tokens ?? 0
    } else if (event.type === 'message_delta') {
      usage.output += event.usage?.output_tokens ?? 0
      stopReason = event.delta.stop_reason
    } else if (event.type === 'content_block_delta' && event.delta.type === 'text_delta') {
      text += event.delta.text
      yield event.delta.text
    }
  }
  const reply = jsonIn(text)
  if (reply !== undefined) return { text, reading: request.read(reply) }
  const reason = stopReason === 'max_tokens' ? 'it was too long and was cut off' : 'it is not one JSON object'
  return { text, reading: { ok: false, reason } }
}
