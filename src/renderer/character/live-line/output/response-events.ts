/*
 * Updates the stored responses from channel events and decides at the end of each whether its text
 * is recorded, retried or left out. Transcript events pass through updateTranscript, which lets
 * the guards inspect the text as it grows, and response.done leads to finish. Handlers find a
 * response by the id that was registered on creation and ignore an id they do not know. An error
 * event matters here only when the service refused a request because the slot was taken.
 */
import { writtenForm } from '../../../../shared/speech/delivery/spoken-names.ts'
import { diagNote } from '../../diagnostics/ask-diagnostics.ts'
import type { Line } from '../line.ts'
import type { ReplyOverride } from './guards/override.ts'
import type { StreamGuards } from './guards/stream-guards.ts'
import type { ResponseQueue } from './speech/queue.ts'
import type { TaskStart } from './speech/task-start.ts'
import type { VoiceResponse, VoiceResponses } from './voice-responses.ts'
import type { VoiceTurns } from './voice-turns.ts'

const SLOT_TAKEN_ERROR = 'conversation_already_has_active_response'

interface ResponseEventDeps {
  line: Pick<Line, 'channel' | 'slot' | 'owner'>
  responses: VoiceResponses
  queue: Pick<ResponseQueue, 'retryFailed' | 'retryRefused'>
  guards: StreamGuards
  override: ReplyOverride
  taskStart: TaskStart
  voiceTurns: VoiceTurns
}

/** Follows each response from its creation to its end. */
export function watchResponses({
  line,
  responses,
  queue,
  guards,
  override,
  taskStart,
  voiceTurns,
}: ResponseEventDeps): void {
  const { channel, slot, owner } = line
  // Filled when a response calls start_task and read in finish. Being weak, it does not keep a
  // finished response in memory.
  const startedTask = new WeakSet<VoiceResponse>()

  function updateTranscript(
    event: { response_id: string; item_id: string },
    next: (old: string) => string,
  ): void {
    const response = responses.get(event.response_id)
    if (!response || response.cut) return
    response.itemId = event.item_id
    // Works on the whole text rather than the delta, because a name can be split: 'Cla' and 'wd.'
    // can be recognised only once they are joined.
    response.transcript = writtenForm(next(response.transcript))
    guards.inspect(response)
    // Checked a second time because the inspection may just have cut the response, and cut text
    // must not reach the page.
    if (!response.cut) owner.notify('onAssistantPartial', response.transcript)
  }

  function finish(response: VoiceResponse, status: string): void {
    response.generating = false
    if (status === 'cancelled') return
    // A script is tried again only if nothing of it was transcribed. After a partial reading, a
    // retry would repeat words.
    if (status === 'failed' && response.script && !response.transcript) {
      queue.retryFailed(response.script)
      return
    }
    guards.inspect(response)
    if (response.cut && response.played) return
    const said = response.transcript.trim()
    // Words spoken in the same response that started the task count as its acknowledgement, so
    // that a waiting one is not said too.
    if (said && startedTask.has(response)) taskStart.noteAcknowledged()
    // The slot may already hold another request, whose kind and turn must not be applied to this
    // response.
    const request = slot.active?.id === response.id ? slot.active : undefined
    if (request?.kind === 'reply' && override.noteReplyDone(said, request.turnSeq, request.toolCalled)) return
    if (said) voiceTurns.record(response)
  }

  channel.on('error', ({ error }) => {
    const refused = error.code === SLOT_TAKEN_ERROR ? slot.refuse() : undefined
    // A refused request that has an id was matched to a response the service began by itself.
    // Registering the id again ties it to what the slot holds after the refusal, while the refused
    // script goes back to the queue.
    if (refused?.id) responses.created(refused.id, slot.active)
    if (refused) queue.retryRefused(refused)
  })
  channel.on('response.created', ({ response }) => responses.created(response.id, slot.active))
  channel.on('response.output_item.added', ({ response_id, item }) => {
    const response = responses.get(response_id)
    if (response && item.type === 'message') response.itemId = item.id
  })
  channel.on('response.output_audio_transcript.delta', (event) =>
    updateTranscript(event, (old) => old + event.delta),
  )
  // Keeps the longer text. After deltas that gave 'One. Two.' (9 characters), a final report of
  // 'Two.' (4) changes nothing.
  channel.on('response.output_audio_transcript.done', (event) =>
    // A response with several messages reports each on its own.
    updateTranscript(event, (old) => (old.length > event.transcript.length ? old : event.transcript)),
  )
  channel.on('response.function_call_arguments.done', ({ response_id, name }) => {
    const response = responses.get(response_id)
    if (response && name === 'start_task') startedTask.add(response)
  })
  // Text can arrive before its audio, so it is inspected again once playback begins.
  channel.on('output_audio_buffer.started', ({ response_id }) => {
    const response = responses.get(response_id)
    if (response) guards.inspect(response)
  })
  channel.on('response.done', ({ response: { id, status, status_details } }) => {
    const response = responses.get(id)
    if (!response) return
    if (status_details?.reason === 'max_output_tokens')
      diagNote('voice.output.ceiling', response.transcript.length)
    finish(response, status)
  })
}
