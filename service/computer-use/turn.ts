/** Relays one turn of computer use: adds the pictures, the prompt and the tools, and passes the reply on. */
import type Anthropic from '@anthropic-ai/sdk'
import { z } from 'zod'
import type { TurnEnvelope, TurnRequest } from '../../src/shared/backend/protocol/computer-turn.ts'
import { HANDS_TOOLS } from '../../src/shared/computer-use/hands-tools.ts'
import { type Call, json, type Reply, type Service } from '../http/endpoint.ts'
import { Refusal } from '../http/refusal.ts'
import { cached, section, textBlock } from '../model/blocks.ts'
import { type ModelRequest, openModel } from '../model/model.ts'
import { HANDS_PROMPT } from '../prompts/hands.ts'
import { capsFor } from './capabilities.ts'

const MAX_TOKENS = 8000
const TOOLSET: Anthropic.ToolUnion = { type: 'computer_toolset_20260801' }
const TOOLS: Anthropic.Tool[] = Object.entries(HANDS_TOOLS).map(([name, { description, input }]) => {
  // The dialect marker is taken out of the schema, and the type is set after the spread so that it
  // is "object" whatever the conversion gave.
  const { $schema: _dialect, ...schema } = z.toJSONSchema(input)
  return { name, description, input_schema: { ...schema, type: 'object' } }
})

type Turn = z.output<typeof TurnRequest>

export async function takeTurn(turn: Turn, userId: string, call: Call, service: Service): Promise<Reply> {
  const model = openModel(call, service, {
    tier: 'balanced',
    name: call.headers['x-jarn-claude-model'],
    thinking: 'little',
  })
  const began = performance.now()
  // The user's id goes along because a frame reference is resolved only for its owner; for another
  // user the turn fails with frame_not_found.
  const messages = turn.messages.map(({ role, content }) => ({
    role,
    content: service.frames.withPictures(userId, content),
  }))
  // The ask goes before the first message's own blocks. A client that repeats the same ask each
  // turn keeps the start of the conversation unchanged, which the prompt cache depends on.
  if (turn.ask) messages[0]?.content.unshift(section('ask', turn.ask))
  const framed = performance.now()

  // Tool names must be unique in a request. A client tool with the name of a built-in one takes
  // its place.
  const ownTools = TOOLS.filter(({ name }) => !turn.clientTools.some((tool) => tool.name === name))
  // The toolset is left out only if the model doesn't know it or the client sent false; a missing
  // flag counts as yes.
  const request: ModelRequest = {
    system: [cached(textBlock(HANDS_PROMPT))],
    tools: [
      ...(model.knowsToolset && turn.toolset !== false ? [TOOLSET] : []),
      ...ownTools,
      ...turn.clientTools,
    ],
    // The model server validates the blocks.
    messages: messages as Anthropic.MessageParam[],
    max_tokens: MAX_TOKENS,
    // Caches the conversation up to its last block for the next turn.
    cache_control: { type: 'ephemeral' },
  }
  // Called when the reply ends, not before, since the model's time runs until the call. With began
  // at 100, framed at 130 and a call at 1630, frames is 30 and model is 1500.
  function envelope(): TurnEnvelope {
    const edgeCaps = capsFor(turn.caps)
    const timings = { frames: Math.round(framed - began), model: Math.round(performance.now() - framed) }
    return { edgeCaps, ...(edgeCaps.stageTimings && { timings }), appliedEdits: [] }
  }

  if (call.headers.accept?.includes('text/event-stream')) return relayEvents(model.stream(request), envelope)
  const { content, stop_reason: stopReason, usage } = await model.send(request)
  return json({ success: true, content, stopReason, model: model.name, usage, ...envelope() })
}

/** Waits for the first event, so that a refusal before it still becomes the HTTP status. */
async function relayEvents(
  events: AsyncGenerator<Anthropic.RawMessageStreamEvent>,
  envelope: () => TurnEnvelope,
): Promise<Reply> {
  // A blank line ends an event. JSON.stringify escapes line breaks, so the data stays on its one
  // line.
  const event = (name: string, data: object) => `event: ${name}\ndata: ${JSON.stringify(data)}\n\n`
  let next = await events.next()
  async function* body() {
    try {
      // Starts with the event that was fetched already and asks for another only after the reader
      // has taken this one.
      for (; !next.done; next = await events.next()) {
        // Readers stop at the message's end.
        if (next.value.type === 'message_stop') yield event('jarn_meta', envelope())
        yield event(next.value.type, next.value)
      }
    } catch (error) {
      // By now the status has been sent, so a refusal can only be told as an event. Other errors
      // go on to the caller.
      if (!(error instanceof Refusal)) throw error
      yield event('error', { type: 'error', error: { type: error.reason, message: error.message } })
    }
  }
  return { headers: { 'content-type': 'text/event-stream' }, body: body() }
}
