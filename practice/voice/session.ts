/*
 * Plays the service's end of one call: it takes the client's messages and sound, and sends back
 * events. A message goes through receive, which logs and checks it before handle acts on it, while
 * sound reaches the input buffer through hear or an append event. A committed turn becomes a
 * conversation item at once, and its words follow when the recogniser is done. The conversation,
 * both buffers and the responses share one emit, so what they send is also logged.
 */
import { z } from 'zod'
import { asObject, type JsonObject, parseJson } from '../../src/shared/util/json.ts'
import { messageOf } from '../../src/shared/util/message-of.ts'
import { type Sound, samplesOf } from '../speech/pcm.ts'
import { createConversation, type Item, toItem } from './conversation.ts'
import { createInputBuffer } from './input-buffer.ts'
import { createOutputBuffer } from './output-buffer.ts'
import { ClientEvent, type Emit, EventRefused, newId, type SessionSettings } from './protocol.ts'
import { createResponses, type Script } from './responses.ts'

const EVENTS_KEPT = 2000
const TRANSCRIPTION = 'conversation.item.input_audio_transcription'

interface LoggedEvent extends JsonObject {
  from: 'client' | 'service'
  at: number
}

interface SessionDeps {
  settings: SessionSettings
  script: Script
  recognise(sound: Sound): Promise<string>
  send(message: string): void
}

export type VoiceSession = ReturnType<typeof createSession>

/** The service's side of one call, apart from its transport. */
export function createSession({ settings, script, recognise, send }: SessionDeps) {
  const events: LoggedEvent[] = []
  let turnDetection = settings.audio.input.turn_detection
  // Settles when the turns committed so far have been transcribed. Each commit replaces it with a
  // longer chain.
  let transcribed = Promise.resolve()

  // The log's own fields come last, so a from or at inside a client's message cannot replace them.
  function log(from: LoggedEvent['from'], { audio: _audio, ...event }: JsonObject): void {
    // The push returns the new length, so the 2001st event drops the oldest one.
    if (events.push({ ...event, from, at: Date.now() }) > EVENTS_KEPT) events.shift()
  }
  const emit: Emit = (type, fields) => {
    log('service', { type, ...fields })
    send(JSON.stringify({ type, event_id: newId('event'), ...fields }))
  }

  const conversation = createConversation(emit)
  const output = createOutputBuffer(emit)
  const responses = createResponses({
    emit,
    conversation,
    output,
    script,
    tools: settings.tools.map(({ name }) => name),
    transcribed: () => transcribed,
  })
  const input = createInputBuffer({
    emit,
    // A function, because session.update replaces the variable during the call.
    turnDetection: () => turnDetection,
    onSpeechStarted() {
      if (!turnDetection?.interrupt_response) return
      if (responses.isActive()) responses.cancel('turn_detected')
      // The output is cleared even if no response is active.
      output.clear()
    },
    onCommitted(id, sound, detected) {
      const item: Item = { id, role: 'user', text: '' }
      conversation.add(item)
      // Turns are recognised one after another, so their transcripts go out in the order of the
      // commits, however long each takes. This must come before the response is created, so that
      // transcribed() already covers this turn.
      transcribed = transcribed.then(() => transcribe(item, sound))
      if (detected && turnDetection?.create_response && !responses.isActive()) responses.create()
    },
  })

  async function transcribe(item: Item, sound: Sound): Promise<void> {
    const part = { item_id: item.id, content_index: 0 }
    try {
      item.text = await recognise(sound)
    } catch (error) {
      // The failure ends here as an event. If it rejected instead, the chain would skip the
      // transcription of all later turns.
      return emit(`${TRANSCRIPTION}.failed`, { ...part, error: { message: messageOf(error) } })
    }
    // Splits before each space, so "open the door" goes out as "open", " the" and " door", which
    // join up to the transcript. An empty transcript sends no delta, only the completed event.
    if (item.text)
      for (const delta of item.text.split(/(?= )/)) emit(`${TRANSCRIPTION}.delta`, { ...part, delta })
    emit(`${TRANSCRIPTION}.completed`, { ...part, transcript: item.text })
  }

  function handle(event: ClientEvent): void {
    switch (event.type) {
      case 'session.update':
        // Only turn detection changes here. The list of tools was read once, when the session was
        // created.
        turnDetection = event.session.audio.input.turn_detection
        emit('session.updated', { session: event.session })
        break
      case 'conversation.item.create':
        conversation.add(toItem(event.item))
        break
      case 'conversation.item.delete':
        conversation.remove(event.item_id)
        break
      case 'conversation.item.truncate':
        conversation.truncate(event.item_id, event.audio_end_ms)
        break
      case 'response.create':
        responses.create(event.response)
        break
      case 'response.cancel':
        responses.cancel('client_cancelled')
        break
      case 'input_audio_buffer.append':
        input.hear(samplesOf(Buffer.from(event.audio, 'base64')))
        break
      case 'input_audio_buffer.commit':
        input.commit()
        break
      case 'input_audio_buffer.clear':
        input.clear()
        break
      case 'output_audio_buffer.clear':
        output.clear()
        break
    }
  }

  return {
    settings,
    items: conversation.items,
    /** The latest events of both sides, oldest first, without their audio. */
    events: (type?: string) => events.filter((event) => type === undefined || event.type === type),
    /** Starts a response that the client did not ask for. */
    respond: () => responses.create(),
    hear: input.hear,
    isPlaying: output.isPlaying,
    nextFrame: output.nextFrame,
    open: () => emit('session.created', { session: settings }),

    receive(message: string): void {
      const sent = parseJson(message)
      // Logged before the check, so refused messages can be found in events() too. Anything but an
      // object is logged without fields of its own.
      log('client', asObject(sent) ?? {})
      const { data, error } = ClientEvent.safeParse(sent)
      try {
        if (!data) throw new EventRefused('invalid_value', z.prettifyError(error))
        handle(data)
      } catch (refusal) {
        // A refusal is told to the client and the call goes on. Any other error is passed to the
        // caller.
        if (!(refusal instanceof EventRefused)) throw refusal
        const { code, message } = refusal
        // If the check itself failed there is no data, and the error goes out without an event_id.
        emit('error', { error: { type: 'invalid_request_error', code, message, event_id: data?.event_id } })
      }
    },
  }
}
