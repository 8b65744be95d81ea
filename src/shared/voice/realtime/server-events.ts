// The events of the voice service that the live line reads, with the fields that it reads.

import { z } from 'zod'
import { parseJson } from '../../util/json.ts'

const event = <Type extends string, Shape extends z.ZodRawShape>(type: Type, shape: Shape) =>
  z.object({ type: z.literal(type), ...shape })

const text = z.string()
const ofItem = { item_id: text }
const ofResponse = { response_id: text }
const ofPlayback = { response_id: text.nullish() }

const serverEvent = z.discriminatedUnion('type', [
  event('error', { error: z.object({ code: text.nullish(), message: text.nullish() }) }),

  event('input_audio_buffer.speech_started', ofItem),
  event('input_audio_buffer.speech_stopped', ofItem),
  event('input_audio_buffer.committed', ofItem),
  event('conversation.item.input_audio_transcription.delta', { ...ofItem, delta: text }),
  event('conversation.item.input_audio_transcription.completed', { ...ofItem, transcript: text }),
  event('conversation.item.input_audio_transcription.failed', ofItem),

  event('response.created', { response: z.object({ id: text }) }),
  /** The item's type is "message" or "function_call". */
  event('response.output_item.added', { ...ofResponse, item: z.object({ id: text, type: text }) }),
  event('response.output_audio_transcript.delta', { ...ofResponse, ...ofItem, delta: text }),
  event('response.output_audio_transcript.done', { ...ofResponse, ...ofItem, transcript: text }),
  /** `arguments` is the JSON text of an object. */
  event('response.function_call_arguments.done', {
    ...ofResponse,
    call_id: text,
    name: text,
    arguments: text,
  }),
  event('response.done', {
    response: z.object({
      id: text,
      /** "completed", "cancelled", "incomplete" or "failed". */
      status: text,
      status_details: z
        .object({ reason: text.nullish(), error: z.object({ code: text.nullish() }).nullish() })
        .nullish(),
    }),
  }),

  /** Audio goes on playing after "response.done", until the buffer has stopped or was cleared. */
  event('output_audio_buffer.started', ofPlayback),
  event('output_audio_buffer.stopped', ofPlayback),
  event('output_audio_buffer.cleared', ofPlayback),
])

export type ServerEvent = z.infer<typeof serverEvent>
export type ServerEventOf<Type extends ServerEvent['type']> = Extract<ServerEvent, { type: Type }>

/** Returns undefined for a message that is malformed or of a type that the line does not read. */
export const parseServerEvent = (message: string): ServerEvent | undefined =>
  serverEvent.safeParse(parseJson(message)).data
