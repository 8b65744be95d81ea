import { createParser, type EventSourceMessage } from 'eventsource-parser'
import { asObject, type JsonObject, parseJson, textOr } from '../../shared/util/json.ts'
import { messageOf } from '../../shared/util/message-of.ts'
import { ReplyTooLarge, textPieces } from './reply-text.ts'

export interface TurnObservers {
  /** Each piece of the answer's first text, and that text so far. */
  onText?(delta: string, full: string): void
  /**
   * The start and the end of each block; the end of the message comes as "message_stop" at index -1. The time
   * counts from the answer's first byte.
   */
  onBlock?(index: number, type: string, name: string | undefined, atMs: number, phase: 'start' | 'stop'): void
}

/** The function's own event among the model's. It carries the fields that accompany a whole answer's message. */
const META_EVENT = 'jarn_meta'

async function* readEvents(response: Response, maxBytes: number) {
  const parsed: EventSourceMessage[] = []
  const parser = createParser({ onEvent: (message) => parsed.push(message) })
  function* feed(text: string) {
    parser.feed(text)
    for (const { event: name = '', data } of parsed.splice(0)) {
      const event = asObject(parseJson(data))
      if (event) yield { name, event }
    }
  }
  for await (const piece of textPieces(response, maxBytes)) yield* feed(piece)
  // Completes a last event whose closing blank line is missing.
  yield* feed('\n')
}

/** The service's refusal, or the model server's error, in place of the rest of the message. */
class StreamError extends Error {
  readonly kind: string | undefined

  constructor(error: JsonObject | null) {
    super(textOr(error?.message, 'anthropic stream error event'))
    this.kind = textOr(error?.type, undefined)
  }
}

/** Assembles the model's message from its events. */
function createMessage({ onText, onBlock }: TurnObservers) {
  const began = performance.now()
  const blocks = new Map<number, JsonObject>()
  /** The tools' inputs, which are valid JSON only once their blocks end. */
  const inputs = new Map<number, string>()
  /** The calls whose input is only half there. */
  const cutCalls = new Set<JsonObject>()
  let observed: number | undefined
  let model: unknown
  let usage: JsonObject = {}
  let stopReason: unknown
  let whole = false

  /** Ignores an observer's errors. */
  function tell(observer: () => void): void {
    try {
      observer()
    } catch {
      // The answer is read to its end.
    }
  }

  function tellBlock(index: number, { type, name }: JsonObject, phase: 'start' | 'stop'): void {
    const atMs = Math.round(performance.now() - began)
    tell(() => onBlock?.(index, textOr(type, ''), textOr(name, undefined), atMs, phase))
  }

  function addDelta(index: number, block: JsonObject, delta: JsonObject): void {
    if (delta.type === 'text_delta') {
      const full = textOr(block.text, '') + textOr(delta.text, '')
      block.text = full
      observed ??= index
      if (index === observed) tell(() => onText?.(textOr(delta.text, ''), full))
    } else if (delta.type === 'input_json_delta')
      inputs.set(index, textOr(inputs.get(index), '') + textOr(delta.partial_json, ''))
    else if (delta.type === 'thinking_delta')
      block.thinking = textOr(block.thinking, '') + textOr(delta.thinking, '')
    else if (delta.type === 'signature_delta') block.signature = delta.signature
  }

  function endBlock(index: number, block: JsonObject): void {
    if (block.type === 'tool_use') {
      const text = textOr(inputs.get(index), '').trim()
      const input = text ? asObject(parseJson(text)) : {}
      if (!input) cutCalls.add(block)
      block.input = input ?? {}
    }
    tellBlock(index, block, 'stop')
  }

  return {
    add(type: unknown, event: JsonObject): void {
      const index = Number(event.index)
      const block = blocks.get(index)
      if (type === 'message_start') {
        const message = asObject(event.message)
        model = message?.model
        usage = { ...usage, ...asObject(message?.usage) }
      } else if (type === 'content_block_start') {
        const started = { ...asObject(event.content_block) }
        blocks.set(index, started)
        tellBlock(index, started, 'start')
      } else if (type === 'content_block_delta') {
        if (block) addDelta(index, block, asObject(event.delta) ?? {})
      } else if (type === 'content_block_stop') {
        if (block) endBlock(index, block)
      } else if (type === 'message_delta') {
        usage = { ...usage, ...asObject(event.usage) }
        stopReason = asObject(event.delta)?.stop_reason ?? stopReason
      } else if (type === 'message_stop') {
        whole = true
        tellBlock(-1, { type }, 'stop')
      } else if (type === 'error') throw new StreamError(asObject(event.error))
    },
    read(): JsonObject {
      const content = [...blocks].sort(([a], [b]) => a - b).map(([, block]) => block)
      const last = content.at(-1)
      if (stopReason === 'max_tokens' && last?.type === 'tool_use') cutCalls.add(last)
      return {
        success: whole,
        content,
        stopReason,
        model,
        usage,
        ...(cutCalls.size > 0 && { cutCalls: [...cutCalls].map(({ id }) => id) }),
        ...(!whole && { streamFailed: true }),
      }
    },
  }
}

/** Returns the message as a whole answer, or the part that arrived. Throws only when it exceeds the cap. */
export async function readTurnStream(
  response: Response,
  maxBytes: number,
  observers: TurnObservers,
): Promise<JsonObject> {
  const message = createMessage(observers)
  let meta: JsonObject = {}
  try {
    for await (const { name, event } of readEvents(response, maxBytes)) {
      if (name === META_EVENT) meta = event
      else message.add(event.type ?? name, event)
    }
  } catch (error) {
    if (error instanceof ReplyTooLarge) throw error
    const kind = error instanceof StreamError ? error.kind : undefined
    const failure = { success: false, streamFailed: true, message: messageOf(error), ...(kind && { kind }) }
    return { ...meta, ...message.read(), ...failure }
  }
  return { ...meta, ...message.read() }
}
