// The events that the live line sends to the voice service, one for each data-channel message.

type ContentPart =
  | { type: 'input_text'; text: string }
  | { type: 'output_text'; text: string }
  | { type: 'input_image'; image_url: string }

export interface MessageItem {
  type: 'message'
  role: 'user' | 'assistant' | 'system'
  content: ContentPart[]
}

interface FunctionOutputItem {
  type: 'function_call_output'
  call_id: string
  output: string
}

type TurnDetection = { create_response: boolean; interrupt_response: boolean } & (
  | { type: 'semantic_vad'; eagerness: string }
  | { type: 'server_vad'; threshold: number; prefix_padding_ms: number; silence_duration_ms: number }
)

/** Settings that replace the session's for one response. */
export interface ResponseSettings {
  /** "none" leaves the response out of the conversation. */
  conversation?: 'none'
  /** Replaces the conversation as the response's input. */
  input?: MessageItem[]
  instructions?: string
  tools?: []
  tool_choice?: 'none'
  output_modalities?: ['audio']
  max_output_tokens?: number
}

export interface ResponseCreateEvent {
  type: 'response.create'
  response?: ResponseSettings
}

export interface ItemCreateEvent<Item = MessageItem> {
  type: 'conversation.item.create'
  item: Item
}

export interface TruncateItemEvent {
  type: 'conversation.item.truncate'
  item_id: string
  content_index: 0
  audio_end_ms: number
}

export interface SessionUpdateEvent {
  type: 'session.update'
  session: { type: 'realtime'; audio: { input: { turn_detection: TurnDetection | null } } }
}

export type ClientEvent =
  | SessionUpdateEvent
  | ItemCreateEvent<MessageItem | FunctionOutputItem>
  | { type: 'conversation.item.delete'; item_id: string }
  | TruncateItemEvent
  | ResponseCreateEvent
  | { type: 'response.cancel' }
  /** `audio` is base64 of mono 16-bit little-endian PCM at 24 kHz. */
  | { type: 'input_audio_buffer.append'; audio: string }
  | { type: 'input_audio_buffer.commit' }
  | { type: 'input_audio_buffer.clear' }
  | { type: 'output_audio_buffer.clear' }

/** The largest data-channel message that Chromium sends. */
export const MAX_MESSAGE_BYTES = 262_144

export const textMessage = (role: MessageItem['role'], text: string): MessageItem => ({
  type: 'message',
  role,
  content: [{ type: role === 'assistant' ? 'output_text' : 'input_text', text }],
})

export const textItemEvent = (role: MessageItem['role'], text: string): ItemCreateEvent => ({
  type: 'conversation.item.create',
  item: textMessage(role, text),
})

export function imageItemEvent(dataUrl: string, caption?: string): ItemCreateEvent {
  const content: ContentPart[] = caption ? [{ type: 'input_text', text: caption }] : []
  content.push({ type: 'input_image', image_url: dataUrl })
  return { type: 'conversation.item.create', item: { type: 'message', role: 'user', content } }
}

export const functionOutputEvent = (callId: string, output: string): ClientEvent => ({
  type: 'conversation.item.create',
  item: { type: 'function_call_output', call_id: callId, output },
})

export const buildTruncateItemEvent = (itemId: string, audioEndMs: number): TruncateItemEvent => ({
  type: 'conversation.item.truncate',
  item_id: itemId,
  content_index: 0,
  audio_end_ms: audioEndMs,
})

/** Returns the events that silence the voice, in the order in which they must be sent. */
export function realtimeSpeechCancellation(generating: boolean, truncate?: TruncateItemEvent): ClientEvent[] {
  const events: ClientEvent[] = generating ? [{ type: 'response.cancel' }] : []
  if (truncate) events.push(truncate)
  return [...events, { type: 'output_audio_buffer.clear' }]
}
