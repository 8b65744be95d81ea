import { parseServerEvent, type ServerEvent } from '../../../../shared/voice/realtime/server-events.ts'
import type { Line } from '../line.ts'
import { excerpt, masked } from '../state/masked.ts'

type Dispatched = Pick<
  Line,
  'pttMode' | 'channel' | 'slot' | 'turns' | 'activity' | 'owner' | 'output' | 'window' | 'life'
>

/** An interrupt always sends its events, so the service may find nothing to cancel. */
const HARMLESS_ERROR = 'response_cancel_not_active'

function isStale({ slot, turns }: Dispatched, event: ServerEvent): boolean {
  // The end of playback always counts: the audio of a cancelled response must stop too.
  if (event.type === 'output_audio_buffer.stopped' || event.type === 'output_audio_buffer.cleared')
    return false
  if ('response' in event) return slot.wasCancelled(event.response.id)
  if ('response_id' in event) return slot.wasCancelled(event.response_id ?? '')
  return 'item_id' in event && turns.wasInterrupted(event.item_id)
}

function updateState({ pttMode, slot, turns, owner, window }: Dispatched, event: ServerEvent): void {
  switch (event.type) {
    case 'input_audio_buffer.speech_started':
      // It may arrive after the window has closed, and then no end of that speech follows.
      turns.speaking = !pttMode || window.isOpen
      break
    case 'input_audio_buffer.speech_stopped':
      turns.speaking = false
      break
    case 'input_audio_buffer.committed':
      turns.speaking = false
      turns.commit(event.item_id)
      break
    case 'conversation.item.input_audio_transcription.delta':
      turns.appendPartial(event.item_id, event.delta)
      owner.notify('onUserPartial', masked(turns.partial))
      break
    case 'conversation.item.input_audio_transcription.completed':
    case 'conversation.item.input_audio_transcription.failed':
      turns.partial = ''
      owner.notify('onUserPartial', '')
      break
    case 'output_audio_buffer.started':
      turns.thinkingAbout = ''
      break
    case 'response.done': {
      const { status, status_details: details } = event.response
      const why = details?.reason ?? details?.error?.code
      slot.lastDone = why ? `${status} (${why})` : status
      if (status === 'failed' || status === 'incomplete')
        console.warn(`[jarn-realtime] response ${slot.lastDone}`)
      break
    }
    case 'error': {
      const { code, message } = event.error
      if (code !== HARMLESS_ERROR)
        console.warn(`[jarn-realtime] service error ${code ?? 'unknown'}: ${excerpt(message ?? '', 200)}`)
      break
    }
  }
}

/** Handles one data-channel message: first the line's shared state, then the parts that subscribed. */
export function dispatchMessage(line: Dispatched, message: string): void {
  const event = parseServerEvent(message)
  if (!event || line.life.closed) return
  if (event.type !== 'error') line.activity.note()
  if (event.type === 'response.created') line.slot.acknowledge(event.response.id)
  if (isStale(line, event)) return

  updateState(line, event)
  line.channel.emit(event)

  if (event.type !== 'response.done' || line.life.closed) return
  if (line.slot.active?.id === event.response.id) line.slot.free()
  line.output.drain()
}
