/*
 * Defines what a client may send to the voice service, as zod schemas from which the types are
 * inferred, so that check and type cannot drift apart. Events and response settings refuse unknown
 * fields, while session settings let them through. The rest is what the other modules share to
 * answer a client: the sample rate, the shape of `Emit`, the error for a refused event and the
 * making of ids.
 */
import { z } from 'zod'

/** The rate of appended audio, and of everything that the service hears and says. */
export const RATE = 24_000

/**
 * Null turns the detection off, but the field itself must be present. After parsing, both response
 * flags are set, as they default to true.
 */
const TurnDetection = z
  .object({
    type: z.enum(['semantic_vad', 'server_vad']),
    silence_duration_ms: z.number().optional(),
    create_response: z.boolean().default(true),
    interrupt_response: z.boolean().default(true),
  })
  .nullable()
export type TurnDetection = z.infer<typeof TurnDetection>

/**
 * Loose objects keep fields that are not listed here. `tools` is an array after parsing even if
 * the client sent none.
 */
const SessionSettings = z.looseObject({
  type: z.literal('realtime'),
  model: z.string().min(1),
  instructions: z.string(),
  tools: z.array(z.looseObject({ type: z.literal('function'), name: z.string() })).default([]),
  audio: z.looseObject({
    input: z.looseObject({
      transcription: z.looseObject({ model: z.string() }).optional(),
      turn_detection: TurnDetection,
    }),
  }),
})
export type SessionSettings = z.infer<typeof SessionSettings>

export const SecretRequest = z.object({
  expires_after: z.object({ anchor: z.literal('created_at'), seconds: z.number().min(10).max(7200) }),
  session: SessionSettings,
})

const inputText = z.object({ type: z.literal('input_text'), text: z.string() })
/**
 * Only a picture embedded as a data URL passes. An ordinary web address is refused.
 */
const inputImage = z.object({
  type: z.literal('input_image'),
  image_url: z.string().startsWith('data:image/'),
})
const outputText = z.object({ type: z.literal('output_text'), text: z.string() })
/**
 * The type parameters keep each role as a literal, so that code can narrow an item by its role. A
 * message without content is refused.
 */
const message = <Role extends string, Part extends z.ZodType>(role: Role, part: Part) =>
  z.object({
    type: z.literal('message'),
    id: z.string().optional(),
    role: z.literal(role),
    content: z.array(part).min(1),
  })

/**
 * Three members share the type "message" and differ by role and by the parts they allow, such as
 * pictures only from the user.
 */
const NewItem = z.union([
  message('user', z.union([inputText, inputImage])),
  message('system', inputText),
  message('assistant', outputText),
  z.object({ type: z.literal('function_call_output'), call_id: z.string(), output: z.string() }),
])
export type NewItem = z.infer<typeof NewItem>

/**
 * Strict, so a misspelt setting is refused instead of being dropped in silence.
 */
const ResponseSettings = z.strictObject({
  conversation: z.enum(['auto', 'none']).optional(),
  input: z.array(NewItem).optional(),
  instructions: z.string().optional(),
  tools: z.array(z.looseObject({ name: z.string() })).optional(),
  tool_choice: z.enum(['auto', 'none', 'required']).optional(),
  output_modalities: z.tuple([z.literal('audio')]).optional(),
  max_output_tokens: z.int().min(1).max(4096).optional(),
  metadata: z.record(z.string(), z.string()).optional(),
})
export type ResponseSettings = z.infer<typeof ResponseSettings>

/**
 * Strict for the event's own fields only. Plain objects nested in it, such as `session` or an
 * item, have their unknown fields removed.
 */
const event = <Type extends string, Shape extends z.ZodRawShape>(type: Type, shape: Shape) =>
  z.strictObject({ type: z.literal(type), event_id: z.string().optional(), ...shape })

/** Written apart from the application's types, so that a wrong event is refused as the real service would. */
export const ClientEvent = z.discriminatedUnion('type', [
  event('session.update', {
    session: z.object({
      type: z.literal('realtime'),
      audio: z.object({ input: z.object({ turn_detection: TurnDetection }) }),
    }),
  }),
  event('conversation.item.create', { item: NewItem }),
  event('conversation.item.delete', { item_id: z.string() }),
  event('conversation.item.truncate', {
    item_id: z.string(),
    content_index: z.literal(0),
    audio_end_ms: z.int().min(0),
  }),
  event('response.create', { response: ResponseSettings.optional() }),
  event('response.cancel', {}),
  event('input_audio_buffer.append', { audio: z.base64() }),
  event('input_audio_buffer.commit', {}),
  event('input_audio_buffer.clear', {}),
  event('output_audio_buffer.clear', {}),
])
export type ClientEvent = z.infer<typeof ClientEvent>

/** Sends one event to the client. */
export type Emit = (type: string, fields?: object) => void

/** Thrown while an event is handled, and sent back as an "error" event. */
export class EventRefused extends Error {
  readonly code: string

  constructor(code: string, message: string) {
    super(message)
    this.code = code
  }
}

/**
 * The first 13 characters of a UUID are 8 hex digits, a hyphen and 4 more, so an id ends in 12 hex
 * digits.
 */
export const newId = (prefix: string) => `${prefix}_${crypto.randomUUID().slice(0, 13).replace('-', '')}`
