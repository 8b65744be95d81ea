/*
 * Turns the conversation, or the input given for a single response, into speech and function
 * calls. `create` fills the one `active` slot and returns at once, while `generate` runs on and
 * reports by events. `finish` empties the slot, whether the response completed, failed or was
 * cancelled. Cancelling stops the generation but not the sound already handed to `output`, which
 * has to be cleared there.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { messageOf } from '../../src/shared/util/message-of.ts'
import { durationMs, resample, type Sound } from '../speech/pcm.ts'
import { synthesise } from '../speech/voice.ts'
import { type Conversation, type Item, toItem, wireItem } from './conversation.ts'
import { FRAME_SAMPLES, type OutputBuffer } from './output-buffer.ts'
import { type Emit, EventRefused, newId, RATE, type ResponseSettings } from './protocol.ts'
import { converse, readOut, type VoiceReply } from './rules.ts'

/** A model produces speech faster than it is played, so a response ends before its sound does. */
const GENERATION_SPEED = 4
const AUDIBLE_PEAK = 600

export interface Script {
  /** The reply that a test has queued for the next turn of the conversation. */
  takeReply(): VoiceReply | undefined
  onSay(text: string): void
}

interface ResponseDeps {
  emit: Emit
  conversation: Conversation
  output: OutputBuffer
  script: Script
  /**
   * The functions offered when a response brings no tools of its own.
   */
  tools: string[]
  /** Resolves when every committed turn has its transcript. */
  transcribed(): Promise<void>
}

interface Generation {
  id: string
  /**
   * False for a response outside the conversation: its events are sent, but its items are not
   * stored.
   */
  inConversation: boolean
  cancelled: AbortController
}

/** The synthesiser begins with a pause, which would count as the application's delay. */
async function speechFor(text: string): Promise<Sound> {
  const samples = resample(await synthesise(text), RATE)
  const firstAudible = samples.findIndex((sample) => Math.abs(sample) > AUDIBLE_PEAK)
  // Keeps 240 samples, or 10 ms, before the first audible one: if that is at 2400, the sound
  // starts at 2160. When nothing is audible the index is -1, and the maximum with 0 keeps
  // everything.
  return { samples: samples.subarray(Math.max(0, firstAudible - FRAME_SAMPLES / 2)), rate: RATE }
}

/** Generates one response at a time. */
export function createResponses({ emit, conversation, output, script, tools, transcribed }: ResponseDeps) {
  let active: Generation | undefined

  /** Returns the fields that name the item in its later events. */
  function addOutput({ id, inConversation }: Generation, item: Item) {
    emit('response.output_item.added', { response_id: id, item: wireItem(item) })
    if (inConversation) conversation.add(item)
    return { response_id: id, item_id: item.id }
  }

  async function say(generation: Generation, text: string): Promise<void> {
    const { signal } = generation.cancelled
    const sound = await speechFor(text)
    // The synthesis takes no signal, so a cancellation during it takes effect here, before any
    // item is added or sound queued.
    signal.throwIfAborted()
    script.onSay(text)
    const audioMs = Math.round(durationMs(sound))
    const item: Item = { id: newId('item'), role: 'assistant', text, audioMs }
    const ids = addOutput(generation, item)
    // The whole sound is queued before the transcript is sent in pieces.
    output.play(generation.id, sound.samples)
    const deltas = text.split(/(?= )/)
    for (const delta of deltas) {
      emit('response.output_audio_transcript.delta', { ...ids, delta })
      // For 6000 ms of sound in 10 pieces this waits 150 ms each time. It rejects on cancellation,
      // so the two events below are not sent then.
      await sleep(audioMs / GENERATION_SPEED / deltas.length, null, { signal })
    }
    emit('response.output_audio_transcript.done', { ...ids, transcript: text })
    emit('response.output_item.done', { response_id: generation.id, item: wireItem(item) })
  }

  function call(generation: Generation, { name, args }: NonNullable<VoiceReply['call']>): void {
    const item: Item = { id: newId('item'), role: 'function_call', text: name, callId: newId('call') }
    const ids = addOutput(generation, item)
    const fields = { call_id: item.callId, name, arguments: JSON.stringify(args) }
    emit('response.function_call_arguments.done', { ...ids, ...fields })
    emit('response.output_item.done', { response_id: generation.id, item: { ...wireItem(item), ...fields } })
  }

  async function generate(generation: Generation, settings: ResponseSettings): Promise<void> {
    const { input, instructions, tool_choice } = settings
    // Given input or instructions, even an empty input list, the response is read out from the
    // input instead of continuing the conversation.
    const isOwnReply = !input && !instructions
    // Without this wait, the reply could be chosen before the user's last words are in the
    // conversation.
    if (isOwnReply) await transcribed()
    // Comes before `takeReply`, so that a response cancelled during the wait does not use up a
    // queued reply.
    generation.cancelled.signal.throwIfAborted()
    // A response's own tools replace the session's, and "none" overrules both.
    const offered = tool_choice === 'none' ? [] : (settings.tools?.map(({ name }) => name) ?? tools)
    const reply = isOwnReply
      ? (script.takeReply() ?? converse(conversation.items(), offered))
      : readOut(input?.map(toItem) ?? [])
    if (reply.say) await say(generation, reply.say)
    if (reply.call) call(generation, reply.call)
  }

  function finish(generation: Generation, status: string, details: object | null = null): void {
    // A cancelled generation settles later and arrives here again, perhaps when another is active.
    // This check keeps it from ending that one or sending a second "response.done".
    if (active !== generation) return
    active = undefined
    generation.cancelled.abort()
    emit('response.done', { response: { id: generation.id, status, status_details: details } })
  }

  return {
    isActive: () => active !== undefined,

    create(settings: ResponseSettings = {}): void {
      if (active)
        throw new EventRefused(
          'conversation_already_has_active_response',
          `Conversation already has an active response in progress: ${active.id}.`,
        )
      const inConversation = settings.conversation !== 'none'
      const generation = { id: newId('resp'), inConversation, cancelled: new AbortController() }
      // Set before `generate` is called, since that runs synchronously up to its first `await`.
      active = generation
      emit('response.created', { response: { id: generation.id, metadata: settings.metadata ?? null } })
      generate(generation, settings).then(
        () => finish(generation, 'completed'),
        (error) =>
          finish(generation, 'failed', { error: { code: 'server_error', message: messageOf(error) } }),
      )
    },

    cancel(reason: 'client_cancelled' | 'turn_detected'): void {
      if (!active)
        throw new EventRefused('response_cancel_not_active', 'Cancellation failed: no active response found.')
      finish(active, 'cancelled', { reason })
    },
  }
}
